import { router } from '@/core/pages/router.ts'
import { userSettings } from '@/core/session/userSettings.ts'
import { computed, type ComputedRef } from 'vue'
import { useRoute, type LocationQueryRaw } from 'vue-router'
import type { FilterField, FilterParams } from './filterFields.ts'
import { changedParams, fromSettings, parseFilterParams, toSettings } from './filterParams.ts'

export interface ListFilters<Named extends FilterParams = FilterParams> {
  fields: ComputedRef<FilterField[]>
  /** The parameters of all filters, including defaults. */
  texts: ComputedRef<Named>
  /** The parameters that differ from their defaults. */
  chosen: ComputedRef<FilterParams>
  set(changes: Partial<Named>): void
  /** Resets the filters to their defaults, or to a saved set. Filters that are `isSeparate` stay. */
  reset(saved?: Record<string, unknown>): void
  /** Returns the selected filters in the format in which they are saved. */
  toSave(): Record<string, unknown>
  /** Whether the user has selected filters: by the URL, or earlier, before leaving the page and returning to it. */
  isTouched(): boolean
}

/**
 * The filters of a list. They are only stored in the URL: so links contain them, going back restores them, and there is
 * no second state that could differ.
 */
export function useListFilters<Named extends FilterParams = FilterParams>(
  declared: () => FilterField[],
): ListFilters<Named> {
  const route = useRoute()
  const { path } = route
  let lastParams = {} as Named

  const fields = computed(declared)
  const texts = computed(() => {
    // Keep the filters of a page that is being left: it is rendered once more when the route has already changed.
    const isLeaving = route.path !== path
    if (isLeaving) return lastParams
    const currentParams = parseFilterParams(fields.value, route.query) as Named
    // Return the same object while nothing has changed, so that the list isn't reloaded.
    if (JSON.stringify(currentParams) !== JSON.stringify(lastParams)) lastParams = currentParams
    return lastParams
  })
  /** Names of the parameters that are neither saved nor reset with the others, such as a search term. */
  const separateNames = computed(() => {
    const separateFields = fields.value.filter(({ isSeparate }) => isSeparate)
    return separateFields.flatMap(({ params }) => Object.keys(params))
  })
  const chosen = computed(() => {
    const changedEntries = Object.entries(changedParams(fields.value, texts.value))
    return Object.fromEntries(changedEntries.filter(([name]) => !separateNames.value.includes(name)))
  })

  /** Writes the parameters of the filters to the address. Those that don't belong to a filter stay. */
  function updateAddress(params: Record<string, unknown>) {
    const otherParams = Object.entries(route.query).filter(([name]) => !(name in texts.value))
    const query: LocationQueryRaw = { ...Object.fromEntries(otherParams), ...changedParams(fields.value, params) }
    void router.replace({ query, state: { isTouched: true } })
  }

  return {
    fields,
    texts,
    chosen,
    set: changes => updateAddress({ ...texts.value, ...changes }),
    reset(saved = {}) {
      const separateParams = Object.fromEntries(separateNames.value.map(name => [name, texts.value[name]]))
      updateAddress({ ...fromSettings(fields.value, saved), ...separateParams })
    },
    toSave: () => toSettings(fields.value, chosen.value),
    isTouched() {
      if (window.history.state?.isTouched) return true
      return Object.keys(route.query).some(name => name in texts.value && !separateNames.value.includes(name))
    },
  }
}

/**
 * Applies the filters that the user has saved as the default for this list. Returns everything that was saved with
 * them.
 */
export async function applyDefaultFilters(filters: ListFilters, module: string) {
  const { path } = router.currentRoute.value
  if (filters.isTouched()) return
  await userSettings.ready()
  // The user may have left the page or selected filters in the meantime.
  const hasLeft = router.currentRoute.value.path !== path
  if (hasLeft || filters.isTouched()) return
  const defaultSettings = userSettings.get(module).find(setting => setting.default)?.settings
  if (!defaultSettings) return
  filters.reset(defaultSettings)
  return defaultSettings
}
