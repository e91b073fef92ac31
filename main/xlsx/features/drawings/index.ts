export { applyVisualAdditions } from './additions'
export { applyVisualEdits } from './edits'
