// A firm at work, for screenshots and for trying the program by hand: matters with documents, subjects that are checked and being
// checked, playbooks. Its user is the first one.

import { addDocument } from './documents'
import { EXAMPLE_COMPANIES } from './example-companies'
import { addExampleDocuments } from './example-documents'
import { addExamplePlaybooks } from './example-playbooks'
import type { Firm, ServiceUser } from './firm'
import { addSubject, advance } from './registry'
import { wordDocument } from './word-document'

/**
 * Sets up a whole firm in one call: a second user, companies, playbooks, loose documents, then
 * matters with a document each, and last the subjects. The steps share the one Firm object and
 * build on each other, so companies must be in place before subjects are made from them.
 */
const LEASE = `Contrato de arrendamento
1. Renda
A renda mensal é de 2.400 euros, paga até ao dia oito de cada mês.
2. Penalty for late delivery
A penalty is due without limit for each day of delay.`

export async function fillExampleFirm(firm: Firm): Promise<void> {
  // The firm must already have a user; the cast does not check it.
  const [ana] = firm.users as [ServiceUser]
  // The id is fixed by hand and must differ from the other users' ids, because ownership is
  // decided by comparing them.
  const rui = { id: 8, email: 'rui.leal@firm.example', firstName: 'Rui', lastName: 'Leal' }
  firm.users.push(rui)
  firm.companies.push(...EXAMPLE_COMPANIES)
  addExamplePlaybooks(firm)
  await addExampleDocuments(firm, ana)

  const matters = [
    { name: 'Arrendamento da Rua da Fábrica', cmNumber: '2026-0113', owner: ana, document: 'Contrato de arrendamento.docx' },
    { name: 'Financiamento Atlântico Logística', cmNumber: '2026-0098', owner: rui, document: 'Mútuo, minuta 3.docx' },
    { name: 'Parecer sobre dados pessoais', cmNumber: null, owner: ana, document: 'Notas.md' },
  ]
  for (const { name, cmNumber, owner, document } of matters) {
    // Drawn first because the project and its document both need it.
    const uuid = firm.newUuid()
    const folders = [{ id: firm.newId(), name: 'Minutas', parentId: null }]
    const chats = [{ id: firm.newId(), title: 'Cláusula penal', summary: 'Limites da cláusula penal.', updatedAt: firm.now() }]
    firm.projects.push({ uuid, name, cmNumber, ownerId: owner.id, memberIds: [ana.id], folders, chats, updatedAt: firm.now() })
    const bytes = document.endsWith('.docx') ? await wordDocument(LEASE) : Buffer.from('# Notas\n')
    // Unlike the loose documents, these start in PROCESSING and are read step by step.
    await addDocument(firm, owner, { name: document, bytes, projectUuid: uuid })
  }

  // The index counts Portuguese companies only, so the Russian ones do not shift it.
  for (const [index, company] of firm.companies.filter(({ country }) => country === 'pt').entries()) {
    const subject = addSubject(firm, ana, { kind: 'organization', taxId: company.profile.taxId }, company)
    // The last one is still being checked.
    while (index < 2 && subject.record.checking) advance(subject, firm)
    firm.quota.used++
  }
}
