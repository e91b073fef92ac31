export { convertWorkbook } from './convert'
