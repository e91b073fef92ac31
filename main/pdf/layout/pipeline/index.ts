export { analyzePage } from './analyze-page'
export { floatBehind, framePicture, imageBlock } from './pictures'
