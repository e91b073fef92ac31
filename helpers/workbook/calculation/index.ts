export { Calculation, type UntriedFormulas } from './calculation'
export { compileEngine, loadEngine } from './engine'
