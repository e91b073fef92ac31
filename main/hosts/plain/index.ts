export { createPlainHost } from './plain-host'
