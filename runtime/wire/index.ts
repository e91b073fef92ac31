export { createWire, type Wire } from './wire'
export { QUESTION_PATH, type FromPage, type PageStart, type ToPage } from './messages'
