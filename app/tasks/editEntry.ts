import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import { choose } from '@/ui/dialogs/choose.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { editUrl } from './formUrls.ts'
import { repeats } from './repeatText.ts'

export const askWhichDays = (question: string) =>
  choose<EditMode>(question, [
    { value: 'onlyMe', text: lang.t('Only this day', 'tasks') },
    { value: 'future', text: lang.t('This and all later ones', 'tasks') },
  ])

/** Leads to the form of an entry. Of a repeated one it is asked first whether only this day is meant. */
export async function editEntry(entry: TaskEvent): Promise<void> {
  const editMode = repeats(entry) ? await askWhichDays(lang.t('Which tasks do you want to edit?', 'tasks')) : undefined
  if (editMode || !repeats(entry)) void router.push(editUrl(entry, editMode))
}
