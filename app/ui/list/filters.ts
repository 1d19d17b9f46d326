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
  // Keep the filters of a page that is being left: it is rendered once more when the route has already changed.
  const { path } = route
  let lastParams = {} as Named

  const fields = computed(declared)
  const texts = computed(() => {
    if (route.path !== path) return lastParams
    const next = parseFilterParams(fields.value, route.query) as Named
    // Return the same object while nothing has changed, so that the list isn't reloaded.
    if (JSON.stringify(next) !== JSON.stringify(lastParams)) lastParams = next
    return lastParams
  })
  const separateParams = computed(() =>
    fields.value.flatMap(({ params, isSeparate }) => (isSeparate ? Object.keys(params) : [])),
  )
  const without = (all: FilterParams, names: string[]) =>
    Object.fromEntries(Object.entries(all).filter(([name]) => !names.includes(name)))
  const chosen = computed(() => without(changedParams(fields.value, texts.value), separateParams.value))

  function updateAddress(next: Record<string, unknown>) {
    const otherParams = Object.entries(route.query).filter(([name]) => !(name in texts.value))
    const query: LocationQueryRaw = { ...Object.fromEntries(otherParams), ...changedParams(fields.value, next) }
    void router.replace({ query, state: { isTouched: true } })
  }

  return {
    fields,
    texts,
    chosen,
    set: changes => updateAddress({ ...texts.value, ...changes }),
    reset(saved = {}) {
      const separateValues = Object.fromEntries(separateParams.value.map(name => [name, texts.value[name]]))
      updateAddress({ ...fromSettings(fields.value, saved), ...separateValues })
    },
    toSave: () => toSettings(fields.value, chosen.value),
    isTouched: () =>
      Boolean(window.history.state?.isTouched) ||
      Object.keys(route.query).some(name => name in texts.value && !separateParams.value.includes(name)),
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
  const saved = userSettings.get(module).find(setting => setting.default)?.settings
  if (!saved || router.currentRoute.value.path !== path || filters.isTouched()) return
  filters.reset(saved)
  return saved
}
