export { Calculation } from './calculation'
export { compileEngine, loadEngine } from './engine'
