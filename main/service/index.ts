export { KestroAccount } from './account'
export { KestroHttpError, KestroNotSignedInError, KestroTimeoutError, errorCodeOf } from './errors'
export { answerServiceRequests } from './requests'
export { applyServerUrlSetting } from './server-address'
