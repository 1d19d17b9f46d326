import type { Answer, Id, RecipientsJson } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { adminsOf, requireArea } from '../../core/house/rights.ts'
import { id, record } from '../../core/requests/schemas.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { paperRoute } from '../../entries/reports/reportRoutes.ts'
import { articlePdf } from './articlePdf.ts'
import { categories } from './categories.ts'
import { decisions } from './decisions.ts'
import { emailArticles } from './email.ts'
import { importArticles } from './import/import.ts'
import { languageGroups } from './languageGroups.ts'
import { articleList } from './list.ts'
import { moveSelection } from './move.ts'
import { saveArticles } from './save.ts'
import { singleArticles } from './single.ts'
import { lookAfterArticles } from './upkeep.ts'
import { versions } from './versions.ts'
import { wikiImport } from './import/wikiRoutes.ts'

const routes = [
  articleList,
  categories,
  decisions,
  emailArticles,
  importArticles,
  languageGroups,
  moveSelection,
  saveArticles,
  singleArticles,
  versions,
  wikiImport,
]

/** What the house knows: articles with versions, in categories that say who reads, writes and approves them. */
export function handbook(app: FastifyInstance) {
  const { db } = app
  for (const route of routes) route(app)
  paperRoute(app, '/handbook/pdf/:ID/:version?', articlePdf, 'params')
  everyMinute(app, 'Looking after the handbook', () => lookAfterArticles(db))

  /** Administrators, whatever an article or a category says. */
  app.post(
    '/handbook/alwaysAllowedToRead',
    { schema: { body: record<{ quorlID: Id }>({ quorlID: id }) } },
    (request): Answer & Record<'notPublicRead' | 'notPublicEdit' | 'minimumRead' | 'minimumEdit', RecipientsJson> => {
      const admins = adminsOf(db, requireArea(request, request.body.quorlID, 'noHandbook'))
      const people = { user: admins, group: [] }
      return { success: true, notPublicRead: people, notPublicEdit: people, minimumRead: people, minimumEdit: people }
    },
  )
}
