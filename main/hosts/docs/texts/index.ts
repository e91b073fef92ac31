export { tDocs } from './t-docs'
