export { detectCode } from './detect-code'
