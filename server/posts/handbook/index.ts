import type { Answer, Id, RecipientsJson } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { adminsOf, requireArea } from '../../core/org/rights.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { pdfRoute } from '../../entries/reports/reportRoutes.ts'
import { articlePdf } from './articlePdf.ts'
import { handbookCategoryRoutes } from './categories.ts'
import { articleDecisionRoutes } from './decisions.ts'
import { articleEmailRoutes } from './email.ts'
import { articleImportRoutes } from './import/import.ts'
import { languageGroupRoutes } from './languageGroups.ts'
import { articleListRoutes } from './list.ts'
import { articleMoveRoutes } from './move.ts'
import { articleSaveRoutes } from './save.ts'
import { singleArticleRoutes } from './singleArticleRoutes.ts'
import { maintainHandbook } from './maintainHandbook.ts'
import { articleVersionRoutes } from './versions.ts'
import { wikiImportRoutes } from './import/wikiRoutes.ts'

const routes = [
  articleListRoutes,
  handbookCategoryRoutes,
  articleDecisionRoutes,
  articleEmailRoutes,
  articleImportRoutes,
  languageGroupRoutes,
  articleMoveRoutes,
  articleSaveRoutes,
  singleArticleRoutes,
  articleVersionRoutes,
  wikiImportRoutes,
]

/** The handbook: articles with versions, in categories that define who may read, edit and approve them. */
export function handbook(app: FastifyInstance) {
  const { db } = app
  for (const route of routes) route(app)
  pdfRoute(app, '/handbook/pdf/:ID/:version?', articlePdf, 'params')
  everyMinute(app, 'Maintaining the handbook', () => maintainHandbook(db))

  /** Returns the administrators, who may read and edit everything, whatever an article or category says. */
  app.post(
    '/handbook/alwaysAllowedToRead',
    { schema: { body: objectSchema<{ quorlID: Id }>({ quorlID: idSchema }) } },
    (request): Answer & Record<'notPublicRead' | 'notPublicEdit' | 'minimumRead' | 'minimumEdit', RecipientsJson> => {
      const admins = adminsOf(db, requireArea(request, request.body.quorlID, 'noHandbook'))
      const people = { user: admins, group: [] }
      return { success: true, notPublicRead: people, notPublicEdit: people, minimumRead: people, minimumEdit: people }
    },
  )
}
