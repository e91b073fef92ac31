export { rebuildPptx } from './rebuild-pptx'
