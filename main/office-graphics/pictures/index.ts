export { pictureSize } from './picture-size'
