export { createMarkdownHost, leftNotes } from './markdown-host'
