/** The steps of the spacing scale, from 4 px to 32 px. */
export type Spacing = 'xs' | 'sm' | 'md' | 'lg' | 'xl' | '2xl' | '3xl' | '4xl';
