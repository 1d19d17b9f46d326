import type { Id } from '@api/common.ts'
import { templateItems, templateQuery } from '@/entries/templates/templateItems.ts'

/** Menu items for the templates of tasks, walks and inspections. */
export const taskTemplates = (quorlID?: Id) =>
  templateItems(
    'tm',
    choice => {
      const { type, quorlID } = choice
      const query = new URLSearchParams({ type: type.toUpperCase(), ...templateQuery(choice) })
      return `/${type === 'task' ? 'tasks' : 'walk'}/create/${quorlID}?${query}`
    },
    quorlID,
  )
