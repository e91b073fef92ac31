export { toldPlace } from './told-place'
export { toldText } from './told-text'
