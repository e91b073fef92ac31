export { buildDocsMenu } from './docs-menu'
