export { createMarkdownHost, reopenNewDocuments } from './markdown-host'
