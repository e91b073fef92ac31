export { findOcrEngine } from './find-engine'
