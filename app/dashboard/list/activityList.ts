import { getTypeName } from '@/core/org/entryTypes.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import { quorlFilterField, type FilterField } from '@/ui/list/filterFields.ts'
import type { ListDescription } from '@/ui/list/listDescription.ts'
import type { ActivityRecord } from '@api/entries/activities.ts'
import { allAreas } from '@api/org/entryTypes.ts'

/** Filters by the type of entries. By default all types are included. */
function types(): FilterField {
  const offeredAreas = allAreas.filter(([, { module, notificationType }]) => {
    // Types without notifications have no activities, either.
    const hasActivities = module && notificationType
    return hasActivities && membership.hasProduct(module)
  })
  const options = offeredAreas.map(([area]) => ({ value: area, label: getTypeName(area, 2) }))
  return {
    params: { activityTypes: '' },
    input: ({ activityTypes = '' }) => ({
      field: { name: 'activityTypes', type: 'choices', label: lang.t('Show only', 'dashboard'), options },
      value: activityTypes.split(',').filter(Boolean),
      write: (chosen: string[]) => ({ activityTypes: chosen.join(',') }),
    }),
  }
}

/** The list of activities, as on the start page. */
export const activityList = (): Pick<
  ListDescription<ActivityRecord>,
  'title' | 'url' | 'items' | 'key' | 'filters'
> => ({
  title: lang.t('Activities', 'home'),
  url: 'activities.json',
  items: 'activities',
  key: ({ ID }) => String(ID),
  filters: [quorlFilterField(), types()],
})
