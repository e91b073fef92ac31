export { codeInFrame, detectCode } from './detect-code'
