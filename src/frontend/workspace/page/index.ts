/** The workspace page: the dashboard of the selected workspace, or what is shown without one. */
export { OrganizationDashboard } from './OrganizationDashboard';
