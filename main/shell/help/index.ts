export { answerNoticesRequests, openTerms } from './requests'
