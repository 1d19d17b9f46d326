import {
  ideaExportFields,
  ideaExportLabel,
  ideaStateText,
  type IdeaExportField,
  type IdeaExportRequest,
  type IdeaStatus,
} from '../../api/ideas.ts'
import type { PostRecord } from '../../api/posts.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { inPieces, makeAside } from '../core/aside.ts'
import { visibleQuorls } from '../core/directory.ts'
import { namesOf, type Names } from '../core/names.ts'
import { timezoneOf } from '../core/people.ts'
import { Refusal } from '../core/refusal.ts'
import { hasRight } from '../core/rights.ts'
import type { Cell } from '../core/spreadsheet.ts'
import { textsFor, type Texts } from '../core/texts.ts'
import { plainText } from '../entries/richText.ts'
import { findPosts, listRequest, type ListRequest } from './findPosts.ts'
import { categoriesOf } from './ideaCategories.ts'
import { ideas } from './ideas.ts'
import { postRecord } from './records.ts'
import { postRow } from './rows.ts'

interface Row {
  idea: PostRecord
  /** The newest one that somebody has written. */
  step?: IdeaStatus
  category: string
  names: Names
  texts: Texts
}

const columns: Record<IdeaExportField, { width?: number; cell: (row: Row) => Cell }> = {
  title: { width: 40, cell: ({ idea }) => idea.title },
  text: { width: 60, cell: ({ idea }) => plainText(idea.text) },
  creator: { width: 22, cell: ({ idea, names }) => names.person(idea.createrID) },
  createTime: { width: 18, cell: ({ idea, names }) => names.clock(idea.createTime) },
  lastChangeTime: { width: 18, cell: ({ idea, names }) => names.clock(idea.lastChange ?? 0) },
  currentStatus: { cell: ({ idea, texts }) => ideaStateText(idea.currentStatus!, texts) },
  currentStatusText: { width: 40, cell: ({ step }) => (step ? plainText(step.reason) : '') },
  currentStatusTime: { width: 18, cell: ({ step, names }) => names.clock(step?.createTime ?? 0) },
  currentStatusUser: { width: 22, cell: ({ step, names }) => names.person(step?.createrID ?? 0) },
  category: { width: 20, cell: ({ category }) => category },
  tags: { width: 20, cell: ({ idea }) => idea.tags },
  likeCount: { width: 9, cell: ({ idea }) => idea.likeCount ?? 0 },
  recipientsCount: { width: 9, cell: ({ idea }) => idea.recipientCount ?? 0 },
  recipientsReadCount: { width: 9, cell: ({ idea }) => idea.read ?? 0 },
  recipientsReadPercent: {
    width: 9,
    cell: ({ idea: { read = 0, recipientCount = 0 } }) => Math.round((100 * read) / Math.max(1, recipientCount)),
  },
  commentsCount: { width: 9, cell: ({ idea }) => idea.commentCount },
}

const mostIdeas = 20_000
const atOnce = 10

/** The ideas of a list as a table. */
export function ideaExport(app: FastifyInstance) {
  const { db } = app
  const ofList = listRequest(ideas)
  const schema = {
    ...ofList,
    required: ['reportFields'],
    properties: {
      ...ofList.properties,
      reportFields: {
        type: 'array',
        items: { enum: ideaExportFields },
        minItems: 1,
        maxItems: ideaExportFields.length,
      },
      format: { enum: ['csv', 'xlsx'] },
    },
  }

  app.post<{ Body: IdeaExportRequest & ListRequest }>(
    '/ideas/export',
    { schema: { body: schema } },
    async (request, reply) => {
      const { reportFields, format = 'xlsx', ...filters } = request.body
      const session = sessionOf(request)
      const { userID } = session
      const open = visibleQuorls(db, session).open.filter(ID => hasRight(db, userID, ID, 'idea', 'export'))
      if (!open.length) throw new Refusal(403, 'You may not export ideas')
      const texts = textsFor(db, userID)
      const timezone = timezoneOf(db, userID)
      const categories = new Map(categoriesOf(db, open).map(({ ID, name }) => [ID, name]))

      async function* rows() {
        for await (const IDs of inPieces(findPosts(db, ideas, session, filters, mostIdeas), atOnce)) {
          // Some may have been deleted since.
          const posts = IDs.flatMap(ID => postRow(db, ID) ?? []).filter(({ quorlID }) => open.includes(quorlID))
          const records = posts.map(post => postRecord(db, ideas, post, userID))
          const people = records.flatMap(({ createrID, statusHistory = [] }) => [
            createrID,
            ...statusHistory.map(step => step.createrID),
          ])
          const names = namesOf(db, { people }, texts, timezone)
          yield records.map(idea => {
            const category = categories.get(Number(idea.categoryID)) ?? ''
            const row: Row = { idea, step: idea.statusHistory?.[0], category, names, texts }
            return reportFields.map(field => columns[field].cell(row))
          })
        }
      }
      const heads = reportFields.map(field => ({ label: ideaExportLabel(field, texts), width: columns[field].width }))
      const answer = await makeAside('makeSheet', { format, locale: texts.locale, columns: heads }, rows())
      return reply.type(format === 'csv' ? 'application/json' : 'text/plain').send(answer)
    },
  )
}
