export { createMarkdown } from './markdown'
