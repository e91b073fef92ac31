export { Thread, ThreadError } from './thread'
export { answerJobs } from './answer-jobs'
