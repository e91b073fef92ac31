// Answers every request of every page about the legal service.

import type { Runtime } from '../../../runtime/types'
import { KestroAccount } from '../account'
import { KESTRO_DOCS } from '../channels'
import { FILE_TEMPLATES, SERVICE_TOOLS } from '../editors/channels'
import type { FilesBeside } from '../documents'
import type { RegistryParts } from '../registry'
import { LegalService } from '../service'
import { answerAccountRequests } from './account'
import { answerCounterpartyRequests } from './counterparties'
import { answerDocumentRequests } from './documents'
import { answerTemplateRequests, answerToolRequests } from './editors'
import { answerPlaybookRequests } from './playbooks'
import { answerProjectsRequests } from './projects'
import { ServiceDesk, type ServiceShell } from './surroundings'
import { askToSend } from './unsent-work'

/**
 * What the caller brings along. Without an account a new one is made on the same runtime;
 * filesBeside is handed on as it is, undefined included.
 */
export interface ServiceParts {
  runtime: Runtime
  shell: ServiceShell
  /** Whether a report is shown, and has notes in it that are not saved. */
  stateInTab: RegistryParts['stateInTab']
  filesBeside?: FilesBeside
  account?: KestroAccount
}

/**
 * Builds the service, then the desk around it, then registers the handlers, and returns the
 * service for the caller to hold.
 */
export function answerServiceRequests({
  runtime,
  shell,
  stateInTab,
  filesBeside,
  account = new KestroAccount(runtime),
}: ServiceParts): LegalService {
  const service = new LegalService(
    runtime,
    account,
    {
      // These callbacks use desk, which is declared further down. That works as long as none of
      // them runs while LegalService is being constructed: an earlier call would throw, since the
      // constant has no value yet.
      accountChanged: () => {
        shell.accountChanged()
        desk.tellPages(FILE_TEMPLATES.events.fileTemplatesChanged, 'account')
      },
      templateSaved: () => desk.tellPages(FILE_TEMPLATES.events.fileTemplatesChanged, 'record'),
      documentSaved: save => desk.tellPages(KESTRO_DOCS.events.saveDetected, save),
      textProgress: progress => desk.tellPages(SERVICE_TOOLS.events.documentTextProgress, progress),
    },
    stateInTab,
    filesBeside,
    path => shell.saveOpen(path),
  )
  // The desk needs the finished service, and the service reaches the pages through the desk, so
  // the two cannot be made in the other order. The handlers below take all they need from the desk
  // and must follow it.
  const desk = new ServiceDesk(runtime, service, shell)
  shell.addLastQuestion(window => askToSend(desk, window))
  answerAccountRequests(desk)
  answerDocumentRequests(desk)
  answerProjectsRequests(desk)
  answerCounterpartyRequests(desk)
  answerPlaybookRequests(desk)
  answerTemplateRequests(desk)
  answerToolRequests(desk)
  return service
}
