export { drawingOfStream, pageContentOf } from './content-of'
export { readTokens } from './read-tokens'
