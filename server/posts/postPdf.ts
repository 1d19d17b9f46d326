import type { AttachmentRecord } from '../../api/entries/attachments.ts'
import type { PdfOptions } from '../../api/entries/pdf.ts'
import { writtenAt, type CommentRecord } from '../../api/entries/comments.ts'
import type { Id } from '../../api/common.ts'
import { hidesResults, type PollRecord } from '../../api/posts/polls.ts'
import { inBatches } from '../core/concurrency/renderInWorker.ts'
import { createFormatter } from '../core/org/formatter.ts'
import type { PdfPart } from '../core/documents/pdf.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema } from '../core/requests/schemas.ts'
import type { Texts } from '../core/texts.ts'
import { commentPool } from '../entries/comments/commentPool.ts'
import { poolsOf } from '../entries/files/attachments.ts'
import { picturesIn, printedFiles } from '../entries/files/printedFiles.ts'
import { requireEntry } from '../entries/requireEntry.ts'
import type { PdfReport } from '../entries/reports/report.ts'
import { pollOf } from './pollRecord.ts'
import type { PostDescription, PrintContext } from './postDescription.ts'
import { rightsOn } from './rights.ts'
import { postRow } from './rows.ts'

/** Prints a poll, with the number of votes for each answer. */
function printPoll(poll: PollRecord, { t }: Texts): PdfPart[] {
  const participation = t('%voted of %all have voted', 'poll', {
    '%voted': poll.answeredCount,
    '%all': poll.recipientCount,
  })
  return [
    { text: poll.title, style: 'heading' },
    { html: poll.text },
    { ul: poll.answers.map(({ text, count }) => (hidesResults(poll) ? text : `${text}: ${count}`)) },
    { text: participation, style: 'quiet', margin: [0, 4, 0, 6] },
  ]
}

/** Prints a text with its pictures. Returns its other files separately, since other parts may come before them. */
async function printText(dataDir: string, html: string, attachments: AttachmentRecord[], options: PdfOptions) {
  const files = options.attachements ? attachments : []
  const { pictures, otherFiles } = await picturesIn(dataDir, html, files)
  const text: PdfPart = { html, pictures }
  return { text, files: await printedFiles(dataDir, otherFiles, options.picturesPerRow) }
}

/** The PDF of a post, with its comments if the user wants them. */
export const postPdf = ({ kind, pdfParts, chat }: PostDescription): PdfReport<{ ID: Id }> => ({
  type: `${kind}PDF`,
  caption: ({ t }) =>
    ({ news: t('News', 'header'), handover: t('Handover', 'header'), idea: t('Idea', 'header') })[kind],
  group: kind,
  rightModule: kind,
  parameterSchema: objectSchema({ ID: idSchema }),
  async content(reader, { ID, pdfOption: options }) {
    const { server, session, texts, timezone } = reader
    const { db, settings } = server
    const { userID } = session
    const entry = requireEntry(reader, { kind, ID: Number(ID), dayID: 0 })
    const post = postRow(db, entry.ID)!
    if (!rightsOn(db, post, userID).extract) throw new HttpError(403, 'You don’t have permission to do this.')
    const threads = options.comments ? commentPool(db, entry, userID).threads : []
    const comments = threads.flatMap(thread => Object.values(thread.comments))
    const guest = chat?.guest(db, post)
    const formatterFor: PrintContext['formatterFor'] = people => createFormatter(db, { people }, texts, timezone)
    const formatter = formatterFor([post, ...comments].map(({ createrID }) => createrID || 0))

    function printAuthor(createrID: Id, createTime: number): PdfPart {
      const name = Number(createrID) === guest?.userID ? guest.name : formatter.person(createrID)
      return { text: [name, formatter.time(createTime)].join(', '), style: 'quiet' }
    }

    async function printComment(comment: CommentRecord): Promise<PdfPart[]> {
      const { createrID, text, contentType, attachements } = comment
      const printed = await printText(settings.dataDir, text, attachements ?? [], options)
      const isHtml = contentType === 'text/html'
      return [
        printAuthor(createrID || 0, writtenAt(comment)),
        isHtml ? printed.text : { text, margin: [0, 0, 0, 6] },
        ...printed.files,
      ]
    }

    const attachments = poolsOf(db, entry).get('')?.attachements ?? []
    const { text, files } = await printText(settings.dataDir, post.text, attachments, options)
    const parts: PdfPart[] = [{ text: post.title, style: 'title' }, printAuthor(post.createrID, post.createTime), text]
    const poll = pollOf(db, entry.ID, userID)
    if (poll) parts.push(...printPoll(poll, texts))
    if (pdfParts) parts.push(...pdfParts(db, post, { options, readerID: userID, texts, formatterFor }))
    parts.push(...files)
    for (const thread of threads) {
      const threadComments = Object.values(thread.comments)
      if (!threadComments.length) continue
      const heading = thread.type === 'BOT' ? texts.t('Chat', 'handover') : texts.t('Comments', 'comments')
      parts.push({ text: heading, style: 'heading' })
      for (const comment of threadComments) parts.push(...(await printComment(comment)))
    }
    return { title: post.title, parts: inBatches(parts, 200) }
  },
})
