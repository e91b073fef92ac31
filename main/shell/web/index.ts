export { fetchWithSsrfGuard, type GuardedFetchOptions } from './guarded-fetch'
export { installProxy } from './proxy'
export { fetchRemoteImage } from './remote-image'
