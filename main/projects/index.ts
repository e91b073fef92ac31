export { ProjectStore } from './project-store'
export { answerProjectRequests } from './requests'
