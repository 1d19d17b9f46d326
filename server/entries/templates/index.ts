import type { Answer, Id } from '../../../api/common.ts'
import {
  kindsOfWord,
  templateKinds,
  type DraftsAnswer,
  type EditTemplateRequest,
  type RecentTemplatesAnswer,
  type SentDraft,
  type TemplateAnswer,
  type TemplateListAnswer,
  type TemplateListRequest,
  type TemplateWord,
} from '../../../api/entries/templates.ts'
import type { TemplateKind } from '../../../api/org/trees.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { invalidateClientCacheOf } from '../../core/org/directory.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { invalidateTree } from '../../core/org/trees.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, optionalIdSchema, idOrNull, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { entryReader } from '../requireEntry.ts'
import { templateCategories } from './categories.ts'
import { draftsOf } from './drafts.ts'
import { listTemplates } from './list.ts'
import { findTemplate, templateRecords } from './records.ts'
import { contentOf, saveTemplate } from './save.ts'
import { isChangedElsewhere } from './sentDrafts.ts'
import { lastUsed } from './recentTemplates.ts'
import { invalidateIfWelcomeChanges } from './welcome.ts'

const kinds = Object.keys(templateKinds) as TemplateKind[]
const words: TemplateWord[] = [...kinds, 'tm']

const rights = { type: 'object', additionalProperties: { enum: ['use', 'edit'] }, maxProperties: 1000, nullable: true }
const form = objectSchema<EditTemplateRequest>(
  {
    title: stringSchema(250),
    description: stringSchema(5000),
    itemType: stringSchema(50, 1),
    itemID: idSchema,
    quorlID: idSchema,
  },
  {
    templateID: optionalIdSchema,
    categoryID: optionalIdSchema,
    isDraft: { type: 'boolean' },
    userRights: rights,
    groupRights: rights,
    base: { enum: ['named', null] },
    options: { type: 'object' },
  },
)
const search = objectSchema<TemplateListRequest>(
  { quorlID: idOrNull },
  {
    targetQuorlID: optionalIdSchema,
    templateCategoryID: optionalIdSchema,
    search: stringSchema(200),
    count: { type: 'integer', minimum: 1, maximum: 100 },
    first: { type: 'integer', minimum: 0, maximum: 1_000_000 },
    orderBy: { enum: ['titleAsc', 'titleDesc', 'createTimeAsc', 'createTimeDesc'] },
    deliverRights: { type: 'boolean' },
    editMode: { type: 'boolean' },
  },
)

/** Routes for templates and drafts. */
export function templates(app: FastifyInstance) {
  const { db } = app

  /** Returns a template or draft, or throws if the user may not use it in this session. */
  function requireTemplate(request: FastifyRequest, ID: Id) {
    const template = findTemplate(db, sessionOf(request).userID, Number(ID))
    if (!template) throw new HttpError(404, 'This no longer exists.')
    requireQuorl(request, template.quorlID)
    return template
  }
  function templateResponse(request: FastifyRequest, ID: Id): TemplateAnswer {
    const [template] = templateRecords(db, [requireTemplate(request, ID)])
    return { success: true, template: template! }
  }

  /** Deletes a template or draft, with the hidden entry that holds its content. */
  function remove(request: FastifyRequest, ID: Id, isDraft: boolean): Answer {
    const template = requireTemplate(request, ID)
    const { type, kind, entryID, quorlID } = template
    if (!!template.isDraft !== isDraft) throw new HttpError(404, 'This no longer exists.')
    if (!template.mayEdit) throw new HttpError(403, 'You don’t have permission to do this.')
    // Keep a draft that another device has changed meanwhile.
    if (isDraft && isChangedElsewhere(db, template, request.body as SentDraft)) return { success: true }
    db.transaction(() => {
      invalidateIfWelcomeChanges(app, quorlID, () => contentOf(kind).remove(db, entryID))
      if (isDraft) invalidateClientCacheOf(db, ['drafts'], sessionOf(request).userID)
      // The handbook's categories name the templates that new articles start with.
      else if (type === 'article') invalidateTree(app, 'handbookCats', [quorlID])
    })
    return { success: true }
  }

  app.get('/templates/drafts.json', (request): DraftsAnswer => {
    const session = sessionOf(request)
    const drafts = draftsOf(db, session.userID, entryReader(db, session))
    return { success: true, drafts: Object.fromEntries(Map.groupBy(drafts, ({ itemType }) => itemType)) }
  })
  app.get(
    '/templates/get.json',
    { schema: { querystring: objectSchema<{ templateID: string }>({ templateID: idSchema }) } },
    request => templateResponse(request, request.query.templateID),
  )
  app.get(
    '/templates/recentlyUsed.json',
    {
      schema: {
        querystring: objectSchema<{ type: TemplateWord; quorlID: string }>({
          type: { enum: words },
          quorlID: idSchema,
        }),
      },
    },
    (request): RecentTemplatesAnswer => {
      const { type, quorlID } = request.query
      const used = lastUsed(db, sessionOf(request).userID, requireQuorl(request, quorlID), kindsOfWord(type))
      return { success: true, recentlyUsed: templateRecords(db, used) }
    },
  )

  const byTemplateID = { schema: { body: objectSchema<{ templateID: Id }>({ templateID: idSchema }) } }
  app.post('/templates/deleteDraft', byTemplateID, request => remove(request, request.body.templateID, true))
  for (const word of words) {
    app.post(`/templates/${word}.json`, { schema: { body: search } }, (request): TemplateListAnswer =>
      listTemplates(request, kindsOfWord(word)),
    )
    app.post(`/templates/deleteTemplate_${word}`, byTemplateID, request =>
      remove(request, request.body.templateID, false),
    )
  }
  for (const kind of kinds) {
    templateCategories(app, kind)
    app.post(`/templates/editTemplate_${kind}`, { schema: { body: form } }, request => {
      const quorlID = Number(request.body.quorlID)
      const templateID = invalidateIfWelcomeChanges(app, quorlID, () => saveTemplate(request, kind))
      return templateResponse(request, templateID)
    })
  }
}
