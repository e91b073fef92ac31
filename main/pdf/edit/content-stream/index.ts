export { drawingOfStream, pageContentOf } from './content-of'
export { readMarks, type ReadDrawing } from './read-marks'
export { readTokens, type TokenKind } from './read-tokens'
export { SpliceError, spliceDrawing, type AddedPiece, type NewText } from './splice-drawing'
