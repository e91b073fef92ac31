export { KestroClient, type CallOptions } from './client'
export { KestroHttpError, KestroNotSignedInError, KestroTimeoutError, errorCode, errorCodeOf } from './errors'
