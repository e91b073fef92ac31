export { withoutLineNumbers } from './line-numbers'
