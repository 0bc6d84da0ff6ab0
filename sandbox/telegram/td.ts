/// <reference types="@prebuilt-tdlib/types" />
export type * as Td from 'tdlib-types';
