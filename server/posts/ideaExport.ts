import type { Id } from '../../api/common.ts'
import { areas } from '../../api/org/entryTypes.ts'
import {
  ideaExportFields,
  ideaExportLabel,
  type IdeaExportField,
  type IdeaExportRequest,
} from '../../api/posts/ideaExport.ts'
import { ideaStateText, type IdeaStatus } from '../../api/posts/ideas.ts'
import type { PostRecord } from '../../api/posts/posts.ts'
import { inBatches } from '../core/concurrency/renderInWorker.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { createFormatter, type Formatter } from '../core/org/formatter.ts'
import { rightsTable } from '../core/org/rights.ts'
import { HttpError } from '../core/httpError.ts'
import { nullableStringSchema } from '../core/requests/schemas.ts'
import type { Texts } from '../core/texts.ts'
import { tableOf, type Column, type ReportContext, type TableReport } from '../entries/reports/report.ts'
import { plainText } from '../entries/richText.ts'
import { searchList } from '../search/search.ts'
import { findPosts, listRequest, type ListRequest } from './findPosts.ts'
import { categoriesOf } from './ideaCategories.ts'
import { ideaFilters } from './ideaFilters.ts'
import { ideas } from './ideas.ts'
import { postRecord } from './records.ts'
import { postRow } from './rows.ts'

interface Row {
  idea: PostRecord
  /** The last status that a user has set. */
  lastStatus?: IdeaStatus
  category: string
  formatter: Formatter
  texts: Texts
}

const columns: Record<IdeaExportField, Omit<Column<Row>, 'label'>> = {
  title: { width: 40, cell: ({ idea }) => idea.title },
  text: { width: 60, cell: ({ idea }) => plainText(idea.text) },
  creator: { width: 22, cell: ({ idea, formatter }) => formatter.person(idea.createrID) },
  createTime: { width: 18, cell: ({ idea, formatter }) => formatter.toLocalDate(idea.createTime) },
  lastChangeTime: { width: 18, cell: ({ idea, formatter }) => formatter.toLocalDate(idea.lastChange ?? 0) },
  currentStatus: { cell: ({ idea, texts }) => ideaStateText(idea.currentStatus!, texts) },
  currentStatusText: { width: 40, cell: ({ lastStatus }) => (lastStatus ? plainText(lastStatus.reason) : '') },
  currentStatusTime: {
    width: 18,
    cell: ({ lastStatus, formatter }) => formatter.toLocalDate(lastStatus?.createTime ?? 0),
  },
  currentStatusUser: { width: 22, cell: ({ lastStatus, formatter }) => formatter.person(lastStatus?.createrID ?? 0) },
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

/** Parameters of the export, except for the columns. */
type ExportFilters = ListRequest & { q?: string }

const maxIdeas = 20_000
const batchSize = 10
const listSchema = listRequest(ideas)

/** Returns the hotels whose ideas the user may export: all of them, or only the requested one. */
function exportableQuorls({ server: { db }, session }: ReportContext, { quorlID }: ListRequest = {}): number[] {
  const requested = visibleQuorls(db, session).accessibleIDs.filter(ID => !quorlID || ID === Number(quorlID))
  const rights = rightsTable(db, session.userID, requested, ['export'])
  return requested.filter(ID => rights[ID]?.idea?.export)
}

/** Returns the IDs of the ideas that the list shows with the same filters and search terms. */
async function findIdeas(
  { server: { db }, session }: ReportContext,
  { q, ...filters }: ExportFilters,
): Promise<number[]> {
  if (!q?.trim()) return findPosts(db, ideas, session, filters, maxIdeas)
  const searchResults = new Set<Id>()
  for await (const batch of searchList(db, session, { q, type: areas.idea.search }, maxIdeas)) {
    for (const { ID } of batch as PostRecord[]) searchResults.add(ID)
  }
  const ideaIDs = findPosts(db, ideas, session, { filter: '/all', ...filters }, maxIdeas)
  return ideaIDs.filter(ID => searchResults.has(ID))
}

/** Loads the rows of the export in batches, with the ideas of these hotels. */
async function* loadRows(
  reader: ReportContext,
  filters: ExportFilters,
  quorlIDs: number[],
  categoryNames: Map<number, string>,
): AsyncGenerator<Row[]> {
  const { server, session, texts, timezone } = reader
  const { db } = server
  const ideaIDs = await findIdeas(reader, filters)
  for await (const batch of inBatches(ideaIDs, batchSize)) {
    // Posts may have been deleted since the search.
    const existingPosts = batch.map(ID => postRow(db, ID)).filter(post => post !== undefined)
    const exportablePosts = existingPosts.filter(({ quorlID }) => quorlIDs.includes(quorlID))
    const records = exportablePosts.map(post => postRecord(db, ideas, post, session.userID, { isManager: true }))
    const formatter = createFormatter(db, { people: records.flatMap(usersNamedIn) }, texts, timezone)
    yield records.map(idea => ({
      idea,
      lastStatus: idea.statusHistory?.[0],
      category: categoryNames.get(Number(idea.categoryID)) ?? '',
      formatter,
      texts,
    }))
  }
}

/** Returns the creator of an idea, and the users who have changed its status. */
const usersNamedIn = ({ createrID, statusHistory = [] }: PostRecord): Id[] => [
  createrID,
  ...statusHistory.map(status => status.createrID),
]

/** Exports a list of ideas. */
export const ideasExport: TableReport<IdeaExportRequest & ExportFilters> = {
  type: 'ideasExport',
  caption: ({ t }) => t('Ideas', 'header'),
  group: 'idea',
  rightModule: 'idea',
  parameterSchema: {
    ...listSchema,
    required: ['reportFields'],
    properties: {
      ...listSchema.properties,
      q: nullableStringSchema(1000),
      reportFields: {
        type: 'array',
        items: { enum: ideaExportFields },
        minItems: 1,
        maxItems: ideaExportFields.length,
      },
    },
  },
  scheduledParameters: ({ filter = '/all', ...parameters }, { fromDate, toDate }) => ({
    ...parameters,
    // For a selected user, "all" means all ideas that involve this user.
    filter: filter === '/all' && parameters.otherUserID ? '/otherUser' : filter,
    // Others can read a scheduled report, too, so it must not contain private ideas that only its creator may read.
    isForAll: 1,
    periodStart: fromDate,
    periodEnd: toDate,
  }),
  coveredPeriod: 'any',
  filters: reader => ideaFilters(reader, exportableQuorls(reader)),
  columns: ({ texts }) => ({
    name: 'reportFields',
    options: ideaExportFields.map(value => ({ value, label: ideaExportLabel(value, texts) })),
  }),
  quorls: exportableQuorls,
  table(reader, { reportFields, ...filters }) {
    const { server, texts } = reader
    const quorlIDs = exportableQuorls(reader, filters)
    if (!quorlIDs.length) throw new HttpError(403, 'You don’t have permission to do this.')
    const categoryNames = new Map(categoriesOf(server.db, quorlIDs).map(({ ID, name }) => [ID, name]))
    const rows = loadRows(reader, filters, quorlIDs, categoryNames)
    const selectedColumns = reportFields.map(field => ({ label: ideaExportLabel(field, texts), ...columns[field] }))
    // Add this remark even if no ideas were left out. Otherwise it would reveal whether there are hidden ideas.
    const remark = filters.isForAll ? texts.t('Only ideas for everybody are included.', 'ideas') : undefined
    return { ...tableOf(selectedColumns, rows), remark }
  },
}
