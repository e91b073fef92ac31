export { Usage } from './usage'
