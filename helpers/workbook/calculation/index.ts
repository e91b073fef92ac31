export { Calculation, type Difference } from './calculation'
