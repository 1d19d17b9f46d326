import { freeTag, itemKey, type TagInputItem } from '@/core/people/recipients.ts'
import { removeRoomWord } from '@api/texts/words.ts'
import { computed, ref, useId, watch } from 'vue'
import type { SearchApi } from './searchApi.ts'

interface SearchOptions {
  api: () => SearchApi
  /** Whether the typed text itself can be selected. */
  freetext: () => boolean
  choose: (words: TagInputItem[]) => void
  limit: () => number
  admits?: (item: TagInputItem) => boolean
}

function hasName(item: TagInputItem, name: string): boolean {
  const itemName = item.type === 'category' ? item.shortName : item.name
  return [name, removeRoomWord(name)].some(one => one.toLowerCase() === itemName.toLowerCase())
}

/** A text field with results below it. The arrow keys move through the results. */
export function useSearch({ api, freetext, choose, limit, admits = () => true }: SearchOptions) {
  const id = useId()
  const text = ref('')
  const active = ref(0)
  /** The result that the user has selected with the arrow keys. */
  let highlighted: TagInputItem | undefined

  const find = (typed: string) => api().search(typed).filter(admits)
  /**
   * Returns the item whose name is exactly the typed text. If several places or users have that name, returns
   * undefined.
   */
  function itemNamed(typed: string) {
    const found = find(typed).filter(item => hasName(item, typed))
    return api().isFreeText || found.length === 1 ? found[0] : undefined
  }
  const itemForText = (typed: string) => itemNamed(typed) ?? freeTag(typed)

  /** The results for the typed text. If free text can be selected, they include the text itself. */
  const all = computed(() => {
    const found = find(text.value)
    const typed = text.value.trim()
    if (!freetext() || !typed) return found
    const word = itemForText(typed)
    const otherHits = found.filter(hit => itemKey(hit) !== itemKey(word))
    if (api().isFreeText) return [word, ...otherHits]
    return otherHits.length < found.length ? found : [...found, word]
  })
  const hits = computed(() => all.value.slice(0, limit()))
  watch(text, () => {
    active.value = 0
    highlighted = undefined
  })

  function move(step: number) {
    const count = hits.value.length
    if (count) active.value = (active.value + step + count) % count
    highlighted = hits.value[active.value]
  }

  /**
   * Returns the item that the user means if they type something and go on without pressing Enter. Undefined if that is
   * ambiguous.
   */
  function intendedItem(): TagInputItem | undefined {
    const typed = text.value.trim()
    if (!typed) return undefined
    if (freetext()) return highlighted ?? itemForText(typed)
    return highlighted ?? itemNamed(typed) ?? (all.value.length === 1 ? all.value[0] : undefined)
  }
  /**
   * Selects the typed text when the user leaves the field. If free text can't be selected, the text was only a search,
   * and selects nothing.
   */
  function leave() {
    const item = freetext() && intendedItem()
    text.value = ''
    if (item) choose([item])
  }
  /** Updates the typed text. In free text, a comma completes an item, since every keyboard has that key. */
  function type(typed: string) {
    const words = api().isFreeText ? typed.split(',') : [typed]
    text.value = words.pop()!
    const ended = words.map(word => word.trim()).filter(Boolean)
    if (ended.length) choose(ended.map(itemForText))
  }
  return {
    id,
    text,
    active,
    all,
    hits,
    move,
    current: computed(() => hits.value[active.value]),
    meant: intendedItem,
    type,
    leave,
  }
}
