// A drawing has to be read whole before it is known what it would take to show it.

import { readFile } from 'node:fs/promises'
import { answerWorkerCall } from '../../files'
import { isEndless } from '../../office-graphics/pictures'

const jobs = { isEndlessDrawing: async (path: string) => isEndless(await readFile(path), 'image/svg+xml') }

export type EndlessDrawingsJobs = typeof jobs

answerWorkerCall(jobs)
