import { ideaColors, ideaStateText } from '../../api/posts/ideas.ts'
import { filterBy, filterByChoice, filterByQuorl, quorlNames } from '../entries/reports/filters.ts'
import type { ReportContext } from '../entries/reports/report.ts'
import { categoriesOf } from './ideaCategories.ts'

/** Returns the filters for reports about the ideas of these hotels: the same as in the list of ideas. */
export function ideaFilters(reader: ReportContext, quorlIDs: number[]) {
  const { db } = reader.server
  const { t } = reader.texts
  const names = quorlNames(db, quorlIDs)
  const categories = categoriesOf(db, quorlIDs).map(({ ID, quorlID, name }) => ({
    value: String(ID),
    label: names.size > 1 ? `${name} · ${names.get(quorlID)}` : name,
  }))
  const states = ideaColors.map(value => ({ value, label: ideaStateText(value, reader.texts) }))
  return {
    q: filterBy(t('Search', 'tasks'), 'text'),
    filter: filterByChoice(t('Which ones', 'tasks'), [
      { value: '/mine', label: t('Mine', 'header') },
      { value: '/mine/byMe', label: t('By me', 'tasks') },
      { value: '/mine/forMe', label: t('For me', 'tasks') },
      { value: '/mine/withMe', label: t('Observed', 'tasks') },
      { value: '/mine/commented', label: t('Commented', 'news') },
    ]),
    otherUserID: filterBy(t('Person', 'user'), 'user'),
    groupID: filterBy(t('Group', 'user'), 'group'),
    state: filterByChoice(t('State', 'ideas'), states),
    categoryID: filterByChoice(t('Category', 'tasks'), categories),
    ...filterByQuorl(reader),
  }
}
