export { applyDecorBorders } from './decor-borders'
