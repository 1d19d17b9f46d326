import type { AttachmentRecord } from '../../api/attachments.ts'
import type { Id } from '../../api/common.ts'
import { inPieces } from '../core/aside/aside.ts'
import { namesOf } from '../core/house/names.ts'
import type { PdfPart } from '../core/paper/pdf.ts'
import { Refusal } from '../core/requests/refusal.ts'
import { id, record } from '../core/requests/schemas.ts'
import { commentPool } from '../entries/commentPool.ts'
import { poolsOf } from '../entries/files/attachments.ts'
import { printedFiles } from '../entries/files/printedFiles.ts'
import { openEntry } from '../entries/openEntry.ts'
import type { PaperReport } from '../entries/reports/report.ts'
import type { PostDescription, PrintedWords } from './postDescription.ts'
import { rightsOn } from './rights.ts'
import { postRow } from './rows.ts'

/** A post on paper. */
export const postPdf = ({ kind, paper }: PostDescription): PaperReport<{ ID: Id }> => ({
  type: `${kind}PDF`,
  caption: ({ t }) =>
    ({ news: t('News', 'header'), handover: t('Handover', 'header'), idea: t('Idea', 'header') })[kind],
  group: kind,
  accessedType: kind,
  asked: record({ ID: id }),
  async paper(reader, { ID, pdfOption: options }) {
    const { server, session, texts, timezone } = reader
    const { db, settings } = server
    const { userID } = session
    const entry = openEntry(reader, { kind, ID: Number(ID), dayID: 0 })
    const post = postRow(db, entry.ID)!
    if (!rightsOn(db, post, userID).extract) throw new Refusal(403, 'You may not print this')
    const comments = options.comments
      ? commentPool(db, entry, userID).threads.flatMap(thread => Object.values(thread.comments))
      : []
    const namesFor: PrintedWords['namesFor'] = people => namesOf(db, { people }, texts, timezone)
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
    return { title: post.title, parts: inPieces(parts, 200) }
  },
})
