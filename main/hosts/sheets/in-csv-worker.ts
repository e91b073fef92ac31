import { workerCaller } from '../../files'
import type { CsvJobs } from './csv.worker'

export const inCsvWorker = workerCaller<CsvJobs>(import.meta.url, 'csv')
