export { ProjectStore } from './project-store'
export { answerProjectRequests, type SessionPath } from './requests'
