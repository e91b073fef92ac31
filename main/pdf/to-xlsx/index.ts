export { rebuildXlsx } from './rebuild-xlsx'
