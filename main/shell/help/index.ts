export { answerNoticesRequests, openNotices, openTerms } from './requests'
