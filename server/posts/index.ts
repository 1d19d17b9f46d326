import type { FastifyInstance } from 'fastify'
import { postFormatOf, type PostKind } from '../../api/posts/posts.ts'
import { everyMinute } from '../core/time/everyMinute.ts'
import { pdfRoute, tableRoute } from '../entries/reports/reportRoutes.ts'
import { postFormRoutes } from './postFormInfo.ts'
import { handoverParts } from './handover/index.ts'
import { postListRoutes } from './list.ts'
import { handbook } from './handbook/index.ts'
import { handovers } from './handovers.ts'
import { ideaCategories } from './ideaCategories.ts'
import { ideasExport } from './ideaExport.ts'
import { ideas } from './ideas.ts'
import { moments } from './moments/index.ts'
import { ideaStepRoutes } from './ideaSteps.ts'
import { news } from './news.ts'
import { pollRoutes, remindOfPolls } from './polls.ts'
import type { PostDescription } from './postDescription.ts'
import { postPdf } from './postPdf.ts'
import { postSaveRoutes } from './save.ts'
import { singlePostRoutes } from './singlePostRoutes.ts'

export const postDescriptions: Record<PostKind, PostDescription> = { news, handover: handovers, idea: ideas }

/** Registers everything that users write for others to read: news, handovers, ideas, moments and the handbook. */
export function posts(app: FastifyInstance) {
  for (const description of Object.values(postDescriptions)) {
    postListRoutes(app, description)
    singlePostRoutes(app, description)
    postSaveRoutes(app, description)
    pollRoutes(app, description)
    postFormRoutes(app, description.kind)
    pdfRoute(app, `/${postFormatOf(description.kind).path}/pdf/:ID`, postPdf(description), 'params')
  }
  ideaCategories(app)
  ideaStepRoutes(app)
  tableRoute(app, '/ideas/export', ideasExport)
  moments(app)
  handoverParts(app)
  handbook(app)
  everyMinute(app, 'Sending poll reminders', () => remindOfPolls(app.db))
}
