import type { Answer } from '../../../api/common.ts'
import {
  templateKinds,
  type DeleteTemplateCategoryRequest,
  type SaveTemplateCategoryRequest,
} from '../../../api/entries/templates.ts'
import type { TemplateKind } from '../../../api/org/trees.ts'
import type { FastifyInstance } from 'fastify'
import { idSchema, optionalIdSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { categoryErrors, treeEditRoutes } from '../trees/treeEditor.ts'

const saved = objectSchema<SaveTemplateCategoryRequest>(
  { name: stringSchema(200) },
  { categoryID: optionalIdSchema, parentID: optionalIdSchema },
)
const deleted = objectSchema<DeleteTemplateCategoryRequest>({ categoryID: idSchema })

/** Routes for the categories of templates. */
export function templateCategories(app: FastifyInstance, kind: TemplateKind) {
  const editor = treeEditRoutes(app, {
    tree: `template ${kind}`,
    right: () => [templateKinds[kind].rights, 'editCategoryTree'],
    errors: categoryErrors,
  })
  app.post(`/templates/saveCategory_${kind}`, { schema: { body: saved } }, (request): Answer => {
    const { categoryID, parentID, name } = request.body
    return editor.save(request, { ID: categoryID || undefined, parentID, name }, (_quorlID, previous) => previous)
  })
  app.post(`/templates/deleteCategory_${kind}`, { schema: { body: deleted } }, (request): Answer => {
    const { categoryID } = request.body
    return editor.remove(request, categoryID, false, parentID =>
      app.db.run('UPDATE templates SET categoryID = ? WHERE categoryID = ?', parentID, Number(categoryID)),
    )
  })
}
