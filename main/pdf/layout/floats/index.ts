export { classifyFloatImages } from './classify-images'
export { suppressTextShadowImages } from './text-shadows'
