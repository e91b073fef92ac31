export { detectParallelTexts } from './detect-parallel-texts'
