/** What the viewer may do in a workspace and its subgroups. The main process applies the same rules. */
export * from './permissionViews';
export * from './roleNames';
