export { DvEditError, applyDvRules } from './validation-rules'
