export { createMarkdownHost } from './markdown-host'
