/** The frame around every screen: the title bar and the navigation rail. */
export { NavigationRail } from './NavigationRail';
export { TitleBar } from './TitleBar';
