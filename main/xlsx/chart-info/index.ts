export { chartInfo } from './chart-info'
