/** The placeholder of an empty name field. */
export const SAMPLE_NAME_PLACEHOLDER = 'Ex.  Harbour Works';
