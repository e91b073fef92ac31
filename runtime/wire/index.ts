export { createWire, type Wire } from './wire'
export type { FromPage, PageStart, ToPage } from './messages'
