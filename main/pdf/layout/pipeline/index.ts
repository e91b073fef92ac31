export { analyzePage } from './analyze-page'
