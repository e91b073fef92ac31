export { Thread } from './thread'
export { answerJobs } from './answer-jobs'
