import { link, publish } from '../runtime/bridge'
import { pdfPasswordOperations } from './operations'

publish('ruVadazePdfPassword', pdfPasswordOperations(link))
