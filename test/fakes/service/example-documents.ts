// Documents of a firm in Porto with clients abroad, of every kind that the program opens and of one that it does not.

import { lines, pdfBytes } from '../pdf'
import { buildXlsx } from '../xlsx'
import { addDocument, addVersion } from './documents'
import type { Firm, ServiceUser } from './firm'
import { wordDocument } from './word-document'

/**
 * Fills a firm with one user's files in several formats, built from the texts below.
 * addExampleDocuments sends each file through addDocument, adds versions where more than one is
 * wanted, and then backdates the document and marks its text as read. The document list, which
 * sorts by updatedAt, therefore shows them in the order of the table.
 */
const DAY_MS = 24 * 60 * 60 * 1000

const LEASE = `# Contrato de arrendamento para fins habitacionais
Entre Maria Teresa Nogueira, adiante designada por senhoria, e Atlântico Logística, Lda., adiante designada por arrendatária, é celebrado o presente contrato.
# 1. Objeto
A senhoria dá de arrendamento à arrendatária o segundo andar do prédio sito na Rua da Fábrica, n.º 18, no Porto.
# 2. Renda
A renda mensal é de 2.400 euros, paga até ao dia oito de cada mês por transferência bancária.
# 3. Duração e denúncia
O contrato dura três anos e renova-se por períodos iguais, salvo oposição comunicada com cento e vinte dias de antecedência.
# 4. Cláusula penal
O atraso no pagamento da renda confere à senhoria o direito a uma indemnização de 20% do que for devido.`

const SERVICES = `# Services agreement
This agreement is made between Northwind Freight Ltd (the "Client") and Atlântico Logística, Lda. (the "Supplier").
# 1. Services
The Supplier stores and forwards the goods listed in Schedule 1.
# 2. Liability
Neither party is liable for loss of profit. The Supplier's liability is limited to the fees of the last twelve months.
# 3. Governing law
This agreement is governed by the laws of Portugal.`

const OPINION = `# Parecer
Foi-nos perguntado se o tratamento dos dados de geolocalização dos motoristas carece de consentimento.
Entendemos que não: o fundamento é o interesse legítimo do empregador, dentro dos limites que adiante se expõem.`

const NOTES = `# Reunião com a cliente

- A renda de **março** está em falta.
- Pedir à conservatória a certidão permanente.
- Prazo para contestar: 30 dias.
`

/**
 * Bare rows of a worksheet, which buildXlsx receives under the sheet's name. Text cells are inline
 * strings and carry their own words; the fees are plain numbers. Each cell's reference has to
 * agree with its row.
 */
const FEES = `<row r="1"><c r="A1" t="inlineStr"><is><t>Processo</t></is></c><c r="B1" t="inlineStr"><is><t>Honorários</t></is></c></row>
<row r="2"><c r="A2" t="inlineStr"><is><t>2026-0113</t></is></c><c r="B2"><v>1850</v></c></row>
<row r="3"><c r="A3" t="inlineStr"><is><t>2026-0098</t></is></c><c r="B3"><v>4200</v></c></row>`

const COMPLAINT = [
  'Reclamação de créditos',
  '',
  'Exmo. Senhor Administrador da Insolvência,',
  'a reclamante vem reclamar o crédito de 12.300 euros.',
]

export async function addExampleDocuments(firm: Firm, owner: ServiceUser): Promise<void> {
  // Name, age in days, content, and the number of versions if there is more than one.
  const files: [name: string, daysAgo: number, bytes: Uint8Array, versions?: number][] = [
    ['Arrendamento Rua da Fábrica.docx', 0, await wordDocument(LEASE), 3],
    ['Services agreement, Northwind.docx', 1, await wordDocument(SERVICES), 2],
    ['Honorários 2026.xlsx', 2, await buildXlsx({ sheets: { Honorários: FEES } })],
    ['Reclamação de créditos.pdf', 5, pdfBytes([lines(60, 720, COMPLAINT, 12)])],
    ['Reunião de terça-feira.md', 6, Buffer.from(NOTES)],
    ['Parecer geolocalização.docx', 12, await wordDocument(OPINION)],
    ['Prazos.csv', 20, Buffer.from('Processo;Prazo\n2026-0113;2026-12-18\n')],
    ['Gravação da audiência.mp3', 31, Buffer.from('ID3')],
  ]
  // One after the other, so that ids are given out in the order of the table.
  for (const [name, daysAgo, bytes, versions = 1] of files) {
    const document = await addDocument(firm, owner, { name, bytes })
    // addDocument has already made version 1, so a 3 in the table adds two more, with the same
    // bytes.
    while (document.versions.length < versions) addVersion(firm, document, bytes)
    // Has to follow the versions, since addVersion sets updatedAt to the present.
    document.createdAt = document.updatedAt = new Date(Date.now() - daysAgo * DAY_MS).toISOString()
    // Set directly, so the text counts as read at the first listing, whatever the firm's slowness.
    document.text.status = 'COMPLETED'
  }
}
