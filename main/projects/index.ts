export { ProjectStore } from './project-store'
export { answerChatRequests, answerProjectRequests } from './requests'
