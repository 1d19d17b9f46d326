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

/** Whether the item has this name. "Room 12" is also the name of the item "12". */
function hasName(item: TagInputItem, name: string): boolean {
  const itemName = item.type === 'category' ? item.shortName : item.name
  return [name, removeRoomWord(name)].some(spelling => spelling.toLowerCase() === itemName.toLowerCase())
}

/** A text field with results below it. The arrow keys move through the results. */
export function useSearch({ api, freetext, choose, limit, admits = () => true }: SearchOptions) {
  const id = useId()
  const text = ref('')
  const active = ref(0)
  /** The result that the user has selected with the arrow keys. */
  let highlighted: TagInputItem | undefined

  const find = (words: string) => api().search(words).filter(admits)
  /**
   * Returns the item whose name is exactly this text. If several places or users have that name, returns undefined.
   */
  function findByName(name: string): TagInputItem | undefined {
    const matchingItems = find(name).filter(item => hasName(item, name))
    const isAmbiguous = matchingItems.length > 1 && !api().isFreeText
    return isAmbiguous ? undefined : matchingItems[0]
  }
  const itemForText = (typedText: string) => findByName(typedText) ?? freeTag(typedText)

  /** The results for the typed text. If free text can be selected, they include the text itself. */
  const all = computed(() => {
    const results = find(text.value)
    const typedText = text.value.trim()
    if (!freetext() || !typedText) return results
    const typedItem = itemForText(typedText)
    const otherResults = results.filter(result => itemKey(result) !== itemKey(typedItem))
    if (api().isFreeText) return [typedItem, ...otherResults]
    const isAmongResults = otherResults.length < results.length
    return isAmongResults ? results : [...results, typedItem]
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
    const typedText = text.value.trim()
    if (!typedText) return undefined
    if (highlighted) return highlighted
    if (freetext()) return itemForText(typedText)
    const onlyResult = all.value.length === 1 ? all.value[0] : undefined
    return findByName(typedText) ?? onlyResult
  }
  /**
   * Selects the typed text when the user leaves the field. If free text can't be selected, the text was only a search,
   * and selects nothing.
   */
  function leave() {
    const item = freetext() ? intendedItem() : undefined
    text.value = ''
    if (item) choose([item])
  }
  /** Updates the typed text. In free text, a comma completes an item, since every keyboard has that key. */
  function type(typedText: string) {
    if (!api().isFreeText) {
      text.value = typedText
      return
    }
    const parts = typedText.split(',')
    // The user is still typing the part after the last comma.
    text.value = parts.pop()!
    const completedParts = parts.map(part => part.trim()).filter(Boolean)
    if (completedParts.length) choose(completedParts.map(itemForText))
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
