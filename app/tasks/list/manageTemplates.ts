import { router } from '@/core/router.ts'
import { selectTemplateModal } from '@/entries/templates/selectTemplateModal.ts'
import type { Id } from '@api/common.ts'

/** Shows the templates of tasks, walks and inspections; the form changes the chosen one, or makes another. */
export async function manageTemplates(quorlID?: Id) {
  const choice = await selectTemplateModal.open({ type: 'tm', quorlID, isEditing: true }).result.catch(() => undefined)
  if (!choice) return
  const { template, type, cat } = choice
  const area = type === 'task' ? 'tasks' : 'walk'
  await router.push({
    path: `/${area}/create/${choice.quorlID}`,
    query: {
      type: type.toUpperCase(),
      ...(template ? { editTemplateID: template.ID } : { createTemplate: 1, ...(cat && { cat }) }),
    },
  })
}
