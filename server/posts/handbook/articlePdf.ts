import type { PdfRequest } from '../../../api/pdf.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../../core/access.ts'
import { inPieces, makeAside } from '../../core/aside.ts'
import { namesOf } from '../../core/names.ts'
import type { PdfPart } from '../../core/pdf.ts'
import { timezoneOf } from '../../core/people.ts'
import { record } from '../../core/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { poolsOf } from '../../entries/files/attachments.ts'
import { printedFiles } from '../../entries/files/printedFiles.ts'
import { edges, pageOf, pdfOption, sendPdf } from '../../entries/pdfPage.ts'
import { categoryPath } from './categoryTree.ts'
import { openWithRight, type One } from './openArticle.ts'
import { articlePlace, partOf, textOf, versionRow } from './rows.ts'

/** An article on paper, as it is in force. */
export function articlePdf(app: FastifyInstance) {
  const { db, settings } = app

  app.post<One & { Body: PdfRequest }>(
    '/handbook/pdf/:ID',
    { schema: { body: record({ pdfOption }, edges) } },
    async (request, reply) => {
      const { userID } = sessionOf(request)
      const article = openWithRight(request, request.params.ID, 'extract')
      const version = versionRow(db, article.currentID)!
      const { title, createrID, createTime } = version
      const { pdfOption: options } = request.body
      const texts = textsFor(db, userID)
      const names = namesOf(db, { people: [createrID] }, texts, timezoneOf(db, userID))
      const files = poolsOf(db, articlePlace(article)).get(partOf(version))?.attachements ?? []
      const path = categoryPath(db, article.categoryID).map(({ name }) => name)
      const written = [
        ...(options.version ? [`${texts.t('Version', 'handbook')} ${version.version}`] : []),
        names.person(createrID),
        names.time(createTime),
      ]
      const parts: PdfPart[] = [
        { text: title, style: 'title' },
        ...(options.description ? [{ text: path.join(' › '), style: 'quiet' }] : []),
        { text: written.join(', '), style: 'quiet', margin: [0, 0, 0, 10] },
        { html: textOf(db, version) },
        ...(options.attachements ? await printedFiles(settings.dataDir, files, options.picturesPerRow) : []),
      ]
      const page = pageOf(request.body, title, names)
      return sendPdf(reply, title, await makeAside('makePdf', page, inPieces(parts, 200)))
    },
  )
}
