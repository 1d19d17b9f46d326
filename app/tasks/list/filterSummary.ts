import { people } from '@/core/people.ts'
import { roomLocations } from '@/core/trees.ts'
import { lang } from '@/i18n/lang.ts'
import { stateText } from '../taskState.ts'
import type { TaskList } from './taskLists.ts'

/** Whose entries a list shows, by the filter's word; the texts of section "tasks". */
export const whoseTexts: Record<string, string> = {
  my: 'Mine',
  all: 'All',
  observed: 'Observed',
  byMe: 'By me',
  forMe: 'For me',
}

/** What a list is narrowed by, in a few words. */
export function filterSummary({ trees }: Pick<TaskList, 'trees'>, texts: Record<string, string>): string {
  const { filter = '', state, showDone, type, userID, groupID } = texts
  const places = [{ name: 'locationID', tree: roomLocations }, ...trees]
  return [
    lang.t(whoseTexts[filter] ?? '', 'tasks'),
    state ? stateText(state) : showDone === '1' ? '' : lang.t('not done', 'tasks'),
    type && lang.t(`taskType_${type}`, 'tasks'),
    ...places.map(({ name, tree }) => texts[name] && tree.find(texts[name])?.name),
    userID ? people.fromName(userID) : groupID && people.getGroupName(groupID),
  ]
    .filter(Boolean)
    .join(', ')
}
