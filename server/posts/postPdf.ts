import type { AttachmentRecord } from '../../api/entries/attachments.ts'
import { writtenAt } from '../../api/entries/comments.ts'
import type { Id } from '../../api/common.ts'
import { hidesResults, type PollRecord } from '../../api/posts/polls.ts'
import { inBatches } from '../core/concurrency/renderInWorker.ts'
import { namesOf } from '../core/org/names.ts'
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
const printedPoll = (poll: PollRecord | undefined, { t }: Texts): PdfPart[] =>
  poll
    ? [
        { text: poll.title, style: 'heading' },
        { html: poll.text },
        { ul: poll.answers.map(({ text, count }) => (hidesResults(poll) ? text : `${text}: ${count}`)) },
        {
          text: t('%voted of %all have voted', 'poll', {
            '%voted': poll.answeredCount,
            '%all': poll.recipientCount,
          }),
          style: 'quiet',
          margin: [0, 4, 0, 6],
        },
      ]
    : []

export const postPdf = ({ kind, pdfParts, chat }: PostDescription): PdfReport<{ ID: Id }> => ({
  type: `${kind}PDF`,
  caption: ({ t }) =>
    ({ news: t('News', 'header'), handover: t('Handover', 'header'), idea: t('Idea', 'header') })[kind],
  group: kind,
  accessedType: kind,
  asked: objectSchema({ ID: idSchema }),
  async content(reader, { ID, pdfOption: options }) {
    const { server, session, texts, timezone } = reader
    const { db, settings } = server
    const { userID } = session
    const entry = requireEntry(reader, { kind, ID: Number(ID), dayID: 0 })
    const post = postRow(db, entry.ID)!
    if (!rightsOn(db, post, userID).extract) throw new HttpError(403, 'You are not allowed to do this.')
    const threads = (options.comments ? commentPool(db, entry, userID).threads : []).map(thread => ({
      heading: thread.type === 'BOT' ? texts.t('Chat', 'handover') : texts.t('Comments', 'comments'),
      comments: Object.values(thread.comments),
    }))
    const guest = chat?.guest(db, post)
    const namesFor: PrintContext['namesFor'] = people => namesOf(db, { people }, texts, timezone)
    const names = namesFor(
      [post, ...threads.flatMap(({ comments }) => comments)].map(({ createrID }) => createrID || 0),
    )
    const nameOf = (ID: Id) => (Number(ID) === guest?.userID ? guest.name : names.person(ID))
    const authorLine = (createrID: Id, createTime: number): PdfPart => ({
      text: [nameOf(createrID), names.time(createTime)].join(', '),
      style: 'quiet',
    })
    async function printed(html: string, all: AttachmentRecord[] = []): Promise<[text: PdfPart, files: PdfPart[]]> {
      const { pictures, others } = await picturesIn(settings.dataDir, html, options.attachements ? all : [])
      return [{ html, pictures }, await printedFiles(settings.dataDir, others, options.picturesPerRow)]
    }
    const [text, files] = await printed(post.text, poolsOf(db, entry).get('')?.attachements)

    const parts: PdfPart[] = [
      { text: post.title, style: 'title' },
      authorLine(post.createrID, post.createTime),
      text,
      ...printedPoll(pollOf(db, entry.ID, userID), texts),
      ...(pdfParts?.(db, post, { options, readerID: userID, texts, namesFor }) ?? []),
      ...files,
    ]
    for (const { heading, comments } of threads) {
      if (comments.length) parts.push({ text: heading, style: 'heading' })
      for (const comment of comments) {
        const { createrID, text, contentType, attachements } = comment
        const [words, pictures] = await printed(text, attachements)
        parts.push(
          authorLine(createrID || 0, writtenAt(comment)),
          contentType === 'text/html' ? words : { text, margin: [0, 0, 0, 6] },
          ...pictures,
        )
      }
    }
    return { title: post.title, parts: inBatches(parts, 200) }
  },
})
