import { manageTemplates, templateQuery } from '@/entries/templates/manageTemplates.ts'
import type { Id } from '@api/common.ts'

/** The templates of tasks, walks and inspections. */
export const manageTaskTemplates = (quorlID: Id) =>
  manageTemplates('tm', quorlID, choice => {
    const { type, quorlID } = choice
    const query = new URLSearchParams({ type: type.toUpperCase(), ...templateQuery(choice) })
    return `/${type === 'task' ? 'tasks' : 'walk'}/create/${quorlID}?${query}`
  })
