export { applyCfRules } from './conditional-formats'
