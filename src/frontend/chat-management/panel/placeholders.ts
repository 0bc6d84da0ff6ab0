/** What an empty name field shows. */
export const SAMPLE_NAME_PLACEHOLDER = 'Ex.  Harbour Works';
