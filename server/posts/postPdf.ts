import type { AttachmentRecord } from '../../api/attachments.ts'
import type { Id } from '../../api/common.ts'
import type { PdfRequest } from '../../api/pdf.ts'
import { wordsOfPost } from '../../api/posts.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { inPieces, makeAside } from '../core/aside.ts'
import { namesOf } from '../core/names.ts'
import type { PdfPart } from '../core/pdf.ts'
import { timezoneOf } from '../core/people.ts'
import { Refusal } from '../core/refusal.ts'
import { record } from '../core/schemas.ts'
import { textsFor } from '../core/texts.ts'
import { commentPool } from '../entries/commentPool.ts'
import { poolsOf } from '../entries/files/attachments.ts'
import { printedFiles } from '../entries/files/printedFiles.ts'
import { openEntry } from '../entries/openEntry.ts'
import { edges, pageOf, pdfOption, sendPdf } from '../entries/pdfPage.ts'
import type { PostDescription, PrintedWords } from './postDescription.ts'
import { rightsOn } from './rights.ts'
import { postRow } from './rows.ts'

/** A post on paper. */
export function postPdf(app: FastifyInstance, description: PostDescription) {
  const { db, settings } = app
  const { kind, paper } = description

  app.post<{ Params: { ID: Id }; Body: PdfRequest }>(
    `/${wordsOfPost(kind).path}/pdf/:ID`,
    { schema: { body: record({ pdfOption }, edges) } },
    async (request, reply) => {
      const { userID } = sessionOf(request)
      const entry = openEntry(request, { kind, ID: Number(request.params.ID), dayID: 0 })
      const post = postRow(db, entry.ID)!
      if (!rightsOn(db, post, userID).extract) throw new Refusal(403, 'You may not print this')
      const { pdfOption: options } = request.body
      const comments = options.comments
        ? commentPool(db, entry, userID).threads.flatMap(thread => Object.values(thread.comments))
        : []
      const texts = textsFor(db, userID)
      const zone = timezoneOf(db, userID)
      const namesFor: PrintedWords['namesFor'] = people => namesOf(db, { people }, texts, zone)
      const names = namesFor([post, ...comments].map(({ createrID }) => createrID || 0))
      const said = (createrID: Id, createTime: number): PdfPart => ({
        text: [names.person(createrID), names.time(createTime)].join(', '),
        style: 'quiet',
      })
      const files: AttachmentRecord[] = options.attachements ? (poolsOf(db, entry).get('')?.attachements ?? []) : []

      const parts: PdfPart[] = [
        { text: post.title, style: 'title' },
        said(post.createrID, post.createTime),
        { html: post.text },
        ...(paper?.(db, post, { options, texts, namesFor }) ?? []),
        ...(await printedFiles(settings.dataDir, files, options.picturesPerRow)),
        ...(comments.length ? [{ text: texts.t('Comments', 'comments'), style: 'heading' }] : []),
        ...comments.flatMap(({ createrID, createTime, text, contentType }): PdfPart[] => [
          said(createrID || 0, createTime),
          contentType === 'text/html' ? { html: text } : { text, margin: [0, 0, 0, 6] },
        ]),
      ]
      const page = pageOf(request.body, post.title, names)
      return sendPdf(reply, post.title, await makeAside('makePdf', page, inPieces(parts, 200)))
    },
  )
}
