// Answers the home screen about companies: quick checks of Russian ones, and the registry.

import { recordOf, textOf } from '../../../common'
import { KESTRO_INPUT_MAX, counterpartyId, label } from '../../../common/service-input'
import { ANY_PAGE, answerPages } from '../../../runtime/channel-table'
import { KESTRO_COUNTERPARTY } from '../channels'
import {
  checkCounterparty,
  counterpartyLimits,
  getCounterpartyCheck,
  listCounterpartyHistory,
  searchCounterparties,
} from '../counterparties'
import { grantKestroPaths } from '../path-grants'
import { answerRegistryRequests } from '../registry'
import { asGiven, countOf, numberOf, taken } from '../shaped'
import type { ServiceDesk } from './surroundings'

/**
 * Arguments are shaped before a handler sees them: the query and the report's title are cut to
 * form by label with their own limits. A report whose HTML is longer than the limit is answered
 * with false, and the shell is not asked to open it.
 */
export function answerCounterpartyRequests(desk: ServiceDesk): void {
  const { client, runtime, service, shell } = desk
  answerPages(runtime.channels, KESTRO_COUNTERPARTY, ANY_PAGE, {
    search: taken([value => label(value, KESTRO_INPUT_MAX.counterpartyQuery)], (_, query) => searchCounterparties(client, query)),
    check: taken([asGiven], (page, input) => {
      // The record comes as the page gave it, so each field is read by itself. A level other than
      // 'full' counts as 'brief', and refresh needs the value true, so 1 or 'true' does not set
      // it. The project is a claim that projectOfSender has to settle.
      const { inn, ogrn, level, projectUuid, refresh } = recordOf(input)
      return checkCounterparty(client, {
        inn: counterpartyId(inn),
        ogrn: counterpartyId(ogrn),
        level: level === 'full' ? 'full' : 'brief',
        projectUuid: desk.projectOfSender(page, projectUuid),
        refresh: refresh === true,
      })
    }),
    history: taken([countOf], (_, limit) => listCounterpartyHistory(client, limit)),
    get: taken([numberOf], (_, id) => getCounterpartyCheck(client, id)),
    limits: () => counterpartyLimits(client),
    openReport: taken([value => label(value, KESTRO_INPUT_MAX.documentName), textOf], (_, title, html) =>
      html.length > KESTRO_INPUT_MAX.reportHtml ? false : shell.openAsDocument(title, html),
    ),
  })

  // The registry is handed these functions instead of the desk, so its handlers settle projects
  // and paths by the same rules as the ones above.
  answerRegistryRequests(runtime.channels, service.registry, {
    projectOfSender: (page, claimed) => desk.projectOfSender(page, claimed),
    projectName: uuid => service.projects.nameOf(uuid),
    grantPaths: grantKestroPaths,
    authorizedPath: (page, path) => desk.authorizedPath(page, path),
    openReport: path => shell.openReportPdf(path),
    uploadToProject: async (path, projectUuid) => {
      // The outcome is narrowed to the two that the registry knows: an upload, or an error with a
      // code. An error keeps the code it came with, and a status that is neither of the two
      // becomes 'failed'.
      const sent = await service.documents.uploadNew(path, { projectUuid, folderId: null, role: 'subject' })
      if (sent.status === 'uploaded') return { status: 'uploaded' }
      return { status: 'error', code: sent.status === 'error' ? sent.code : 'failed' }
    },
    openUrl: url => shell.openUrl(url),
  })
}
