import { formatDate, getDateFromFormat } from '@/core/dates.ts'
import { router } from '@/core/router.ts'
import { userSettings } from '@/core/userSettings.ts'
import { computed, type ComputedRef } from 'vue'
import { useRoute, type LocationQueryRaw } from 'vue-router'
import { fromSettings } from './savedForm.ts'

/** How one filter of a list stands in the address. A value that is the default is left out there. */
export interface Filter<Value> {
  read(text: string): Value
  write(value: Value): string
  /** The text that stands for an absent parameter. */
  otherwise: string
  /** What is typed beside the filters, such as a search word: it is neither saved nor reset with them. */
  isApart?: boolean
}

export const word = <Word extends string = string>(otherwise: Word | '' = ''): Filter<Word> => ({
  read: text => text as Word,
  write: value => value,
  otherwise,
})

export const searchWord = (): Filter<string> => ({ ...word(), isApart: true })

export const flag = (otherwise = false): Filter<boolean> => ({
  read: text => Number(text) > 0,
  write: value => (value ? '1' : '0'),
  otherwise: otherwise ? '1' : '0',
})

const dayFormat = 'DD.MM.YYYY'

/** A day as "DD.MM.YYYY"; `otherwise` counts the days from today, none is no day. */
export const day = (otherwise?: number): Filter<Date | undefined> => {
  const start = new Date()
  start.setHours(0, 0, 0, 0)
  if (otherwise !== undefined) start.setDate(start.getDate() + otherwise)
  return {
    read(text) {
      const time = text && getDateFromFormat(text, dayFormat)
      return time ? new Date(new Date(time).setHours(0, 0, 0, 0)) : undefined
    },
    write: value => (value ? formatDate(value, dayFormat) : ''),
    otherwise: otherwise === undefined ? '' : formatDate(start, dayFormat),
  }
}

type Filters = Record<string, Filter<unknown>>
type Values<F extends Filters> = { readonly [Name in keyof F]: ReturnType<F[Name]['read']> }

export interface ListFilters<F extends Filters> {
  /** What is chosen now. */
  values: ComputedRef<Values<F>>
  /** Every filter in its text form, defaults included: what a request carries. */
  params: ComputedRef<Record<string, string>>
  /** What the address holds beyond the defaults: what a saved filter keeps. */
  chosen: ComputedRef<Record<string, string>>
  set(changes: Partial<Values<F>>): void
  /** Puts exactly these texts into the address; what stands apart stays unless it is named. */
  setTexts(texts: Record<string, unknown>): void
}

/**
 * Opens a list whose address chooses nothing with the filters that the person made its default.
 * Gives all that was saved with them.
 */
export async function openWithDefault(filters: Pick<ListFilters<Filters>, 'chosen' | 'setTexts'>, module: string) {
  const { path } = router.currentRoute.value
  const isPlain = () => !Object.keys(filters.chosen.value).length
  if (!isPlain()) return
  await userSettings.ready()
  const saved = userSettings.get(module).find(setting => setting.default)?.settings
  const isHere = router.currentRoute.value.path === path
  if (!saved || !isHere || !isPlain()) return
  filters.setTexts(fromSettings(saved))
  return saved
}

/**
 * The filters of a list are its address: a link carries them, going back restores them, and there is no second place
 * where they could differ.
 */
export function useListFilters<F extends Filters>(filters: F): ListFilters<F> {
  const route = useRoute()
  // A screen that is being left still draws once more, with the new route before it.
  const { path } = route
  let last: Record<string, string> = {}

  const params = computed(() => {
    if (route.path !== path) return last
    const texts = Object.entries(filters).map(([name, filter]) => {
      const given = route.query[name]
      return [name, typeof given === 'string' ? given : filter.otherwise]
    })
    const next = Object.fromEntries(texts) as Record<string, string>
    // The same object while nothing changed, so that nothing is read again for it.
    if (JSON.stringify(next) !== JSON.stringify(last)) last = next
    return last
  })
  const values = computed(
    () =>
      Object.fromEntries(
        Object.entries(filters).map(([name, filter]) => [name, filter.read(params.value[name] ?? '')]),
      ) as Values<F>,
  )
  const isChosen = ([name, text]: [string, string]) => text !== filters[name]?.otherwise
  const isApart = ([name]: [string, string]) => Boolean(filters[name]?.isApart)
  const chosen = computed(() =>
    Object.fromEntries(Object.entries(params.value).filter(one => isChosen(one) && !isApart(one))),
  )

  function setTexts(texts: Record<string, unknown>) {
    const others = Object.entries(route.query).filter(([name]) => !(name in filters))
    const apart = Object.fromEntries(Object.entries(params.value).filter(isApart))
    const own = Object.entries({ ...apart, ...texts }).map(([name, text]): [string, string] => [
      name,
      String(text ?? ''),
    ])
    const query: LocationQueryRaw = Object.fromEntries([...others, ...own.filter(isChosen)])
    void router.replace({ query })
  }
  return {
    values,
    params,
    chosen,
    setTexts,
    set(changes) {
      const texts = Object.entries(changes).map(([name, value]) => [name, filters[name]!.write(value)])
      setTexts({ ...params.value, ...Object.fromEntries(texts) })
    },
  }
}
