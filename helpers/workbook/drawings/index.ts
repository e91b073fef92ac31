export { readEmbeddedObjects } from './embedded-objects'
export { SheetGrid } from './grid'
export { mediaTypeOf, readDrawing } from './read-drawing'
