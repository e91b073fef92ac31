export { tDocs, type DocsTextKey } from './t-docs'
