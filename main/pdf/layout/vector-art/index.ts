export { detectVectorRegions } from './vector-regions'
