import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { editUrl } from './formUrls.ts'
import { isRepeating } from './repeatText.ts'

export const chooseEditMode = (question: string) =>
  chooseOption<EditMode>(question, [
    { value: 'onlyMe', text: lang.t('Only this day', 'tasks') },
    { value: 'future', text: lang.t('This and all later ones', 'tasks') },
  ])

/** Opens the form of an entry. For a series, asks first whether only this occurrence is meant. */
export async function editEntry(entry: TaskEvent): Promise<void> {
  if (!isRepeating(entry)) {
    void router.push(editUrl(entry))
    return
  }
  const editMode = await chooseEditMode(lang.t('Which tasks do you want to edit?', 'tasks'))
  if (editMode) void router.push(editUrl(entry, editMode))
}
