export { startUpdates, type Updates } from './start-updates'
