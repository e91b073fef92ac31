export { Calculation } from './calculation'
