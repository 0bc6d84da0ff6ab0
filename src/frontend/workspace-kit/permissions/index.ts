/** What the viewer may do in a workspace and its subgroups. The rules are those that the main process decides by. */
export * from './permissionViews';
export * from './roleNames';
