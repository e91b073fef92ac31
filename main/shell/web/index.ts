export { WEB_AND_MAIL, safeExternalUrl } from './external-url'
export { fetchWithSsrfGuard, type GuardedFetchOptions } from './guarded-fetch'
export { installProxy } from './proxy'
export { fetchRemoteImage } from './remote-image'
