import { PDF_PASSWORD_CHANNELS } from '../main/hosts/pdf/export/channels'
import { link, publish } from '../runtime/bridge'
import { operationsOf } from '../runtime/channel-table'

publish('ruVadazePdfPassword', operationsOf(link, PDF_PASSWORD_CHANNELS))
