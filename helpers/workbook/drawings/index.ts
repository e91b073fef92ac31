export { SheetGrid } from './grid'
export { mediaTypeOf, readDrawing } from './read-drawing'
