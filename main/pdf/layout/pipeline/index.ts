export { analyzePage } from './analyze-page'
export { floatBehind, imageBlock } from './pictures'
