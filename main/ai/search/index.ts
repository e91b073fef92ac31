export { imageSearch, webSearch, type SearchServices } from './search'
