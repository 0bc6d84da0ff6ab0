/** The workspace page: the dashboard of the selected workspace, or what stands in its place. */
export { OrganizationDashboard } from './OrganizationDashboard';
