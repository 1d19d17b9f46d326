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
export const postPdf = ({ kind, paper, chat }: PostDescription): PaperReport<{ ID: Id }> => ({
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
    if (!rightsOn(db, post, userID).extract) throw new Refusal(403, 'You are not allowed to do this.')
    const threads = (options.comments ? commentPool(db, entry, userID).threads : []).map(thread => ({
      heading: thread.type === 'BOT' ? texts.t('Chat', 'handover') : texts.t('Comments', 'comments'),
      comments: Object.values(thread.comments),
    }))
    const guest = chat?.guest(db, post)
    const namesFor: PrintedWords['namesFor'] = people => namesOf(db, { people }, texts, timezone)
    const names = namesFor(
      [post, ...threads.flatMap(({ comments }) => comments)].map(({ createrID }) => createrID || 0),
    )
    const nameOf = (ID: Id) => (Number(ID) === guest?.userID ? guest.name : names.person(ID))
    const said = (createrID: Id, createTime: number): PdfPart => ({
      text: [nameOf(createrID), names.time(createTime)].join(', '),
      style: 'quiet',
    })
    const files: AttachmentRecord[] = options.attachements ? (poolsOf(db, entry).get('')?.attachements ?? []) : []

    const parts: PdfPart[] = [
      { text: post.title, style: 'title' },
      said(post.createrID, post.createTime),
      { html: post.text },
      ...(paper?.(db, post, { options, readerID: userID, texts, namesFor }) ?? []),
      ...(await printedFiles(settings.dataDir, files, options.picturesPerRow)),
      ...threads.flatMap(({ heading, comments }): PdfPart[] => [
        ...(comments.length ? [{ text: heading, style: 'heading' }] : []),
        ...comments.flatMap(({ createrID, createTime, text, contentType }): PdfPart[] => [
          said(createrID || 0, createTime),
          contentType === 'text/html' ? { html: text } : { text, margin: [0, 0, 0, 6] },
        ]),
      ]),
    ]
    return { title: post.title, parts: inPieces(parts, 200) }
  },
})
