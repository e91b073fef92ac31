export { applyDvRules } from './validation-rules'
