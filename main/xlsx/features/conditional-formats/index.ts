export { applyCfRules } from './conditional-formats'
export { CfEditError } from './errors'
