// The thread that converts one old workbook.

import { convertWorkbook } from './conversion'
import { answerJobs } from './threads'

answerJobs({ convert: convertWorkbook })
