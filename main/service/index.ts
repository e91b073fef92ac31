export { KestroAccount } from './account'
export { KestroHttpError, KestroNotSignedInError, KestroTimeoutError, errorCode, errorCodeOf } from './errors'
export { answerServiceRequests } from './requests'
export { applyServerUrlSetting } from './server-address'
