export { buildDocsMenu, readMenuState } from './docs-menu'
