export { startUpdates } from './start-updates'
