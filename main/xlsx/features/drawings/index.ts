export { applyVisualAdditions } from './additions'
export { applyVisualEdits } from './edits'
export { DrawingError } from './errors'
