import { router } from '@/core/pages/router.ts'
import { userSettings } from '@/core/session/userSettings.ts'
import { computed, type ComputedRef } from 'vue'
import { useRoute, type LocationQueryRaw } from 'vue-router'
import type { FilterField, Texts } from './filterFields.ts'
import { chosenOf, fromSettings, textsOf, toSettings } from './filterTexts.ts'

export interface ListFilters<Named extends Texts = Texts> {
  fields: ComputedRef<FilterField[]>
  /** Every filter in the form of the address, the usual ones included. */
  texts: ComputedRef<Named>
  /** Those that differ from the usual. */
  chosen: ComputedRef<Texts>
  set(changes: Partial<Named>): void
  /** Back to the usual, or to a saved set. What stands apart stays. */
  reset(saved?: Record<string, unknown>): void
  /** The form in which the chosen filters are saved. */
  toSave(): Record<string, unknown>
  /** Whether somebody chose here: by the address, or before she went on from it and came back. */
  isTouched(): boolean
}

/**
 * The filters of a list are its address: a link carries them, going back restores them, and there is no second place
 * where they could differ.
 */
export function useListFilters<Named extends Texts = Texts>(declared: () => FilterField[]): ListFilters<Named> {
  const route = useRoute()
  // A screen that is being left still draws once more, with the new route before it.
  const { path } = route
  let last = {} as Named

  const fields = computed(declared)
  const texts = computed(() => {
    if (route.path !== path) return last
    const next = textsOf(fields.value, route.query) as Named
    // The same object while nothing changed, so that nothing is read again for it.
    if (JSON.stringify(next) !== JSON.stringify(last)) last = next
    return last
  })
  const apart = computed(() => fields.value.flatMap(({ params, isApart }) => (isApart ? Object.keys(params) : [])))
  const without = (all: Texts, names: string[]) =>
    Object.fromEntries(Object.entries(all).filter(([name]) => !names.includes(name)))
  const chosen = computed(() => without(chosenOf(fields.value, texts.value), apart.value))

  function write(next: Record<string, unknown>) {
    const others = Object.entries(route.query).filter(([name]) => !(name in texts.value))
    const query: LocationQueryRaw = { ...Object.fromEntries(others), ...chosenOf(fields.value, next) }
    void router.replace({ query, state: { isTouched: true } })
  }

  return {
    fields,
    texts,
    chosen,
    set: changes => write({ ...texts.value, ...changes }),
    reset(saved = {}) {
      const kept = Object.fromEntries(apart.value.map(name => [name, texts.value[name]]))
      write({ ...fromSettings(fields.value, saved), ...kept })
    },
    toSave: () => toSettings(fields.value, chosen.value),
    isTouched: () =>
      Boolean(window.history.state?.isTouched) ||
      Object.keys(route.query).some(name => name in texts.value && !apart.value.includes(name)),
  }
}

/** Opens a list with the filters that the person made its default, and gives all that was saved with them. */
export async function openWithDefault(filters: ListFilters, module: string) {
  const { path } = router.currentRoute.value
  if (filters.isTouched()) return
  await userSettings.ready()
  const saved = userSettings.get(module).find(setting => setting.default)?.settings
  if (!saved || router.currentRoute.value.path !== path || filters.isTouched()) return
  filters.reset(saved)
  return saved
}
