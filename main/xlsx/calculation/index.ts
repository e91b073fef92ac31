export { FUNCTIONS } from './functions'
