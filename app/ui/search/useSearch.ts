import { freeTag, itemKey, type TagInputItem } from '@/core/people/recipients.ts'
import { withoutRoom } from '@api/texts/words.ts'
import { computed, ref, useId, watch } from 'vue'
import type { SearchApi } from './searchApi.ts'

interface Searching {
  api: () => SearchApi
  /** Whether a typed word may be chosen, too. */
  freetext: () => boolean
  choose: (words: TagInputItem[]) => void
  limit: () => number
  admits?: (item: TagInputItem) => boolean
}

function isCalled(item: TagInputItem, name: string): boolean {
  const own = item.type === 'category' ? item.shortName : item.name
  return [name, withoutRoom(name)].some(one => one.toLowerCase() === own.toLowerCase())
}

/** A text field with hits below it, which arrow keys go through. */
export function useSearch({ api, freetext, choose, limit, admits = () => true }: Searching) {
  const id = useId()
  const text = ref('')
  const active = ref(0)
  /** Where the arrow keys have led. */
  let reached: TagInputItem | undefined

  const find = (typed: string) => api().search(typed).filter(admits)
  /** What has exactly this name: a word as it is written already, or the only place or person that is called so. */
  function namesake(typed: string) {
    const found = find(typed).filter(item => isCalled(item, typed))
    return api().takesWords || found.length === 1 ? found[0] : undefined
  }
  const wordOf = (typed: string) => namesake(typed) ?? freeTag(typed)

  /** The hits for the typed text, with the typed word among them where it may be chosen. */
  const all = computed(() => {
    const found = find(text.value)
    const typed = text.value.trim()
    if (!freetext() || !typed) return found
    const word = wordOf(typed)
    const others = found.filter(hit => itemKey(hit) !== itemKey(word))
    if (api().takesWords) return [word, ...others]
    return others.length < found.length ? found : [...found, word]
  })
  const hits = computed(() => all.value.slice(0, limit()))
  watch(text, () => {
    active.value = 0
    reached = undefined
  })

  function move(step: number) {
    const count = hits.value.length
    if (count) active.value = (active.value + step + count) % count
    reached = hits.value[active.value]
  }

  /** What somebody means who types and goes on without Enter; nothing where it could be one or another. */
  function meant(): TagInputItem | undefined {
    const typed = text.value.trim()
    if (!typed) return undefined
    if (freetext()) return reached ?? wordOf(typed)
    return reached ?? namesake(typed) ?? (all.value.length === 1 ? all.value[0] : undefined)
  }
  /** What only searches chooses nothing. */
  function leave() {
    const item = freetext() && meant()
    text.value = ''
    if (item) choose([item])
  }
  /** A comma ends a word, on every keyboard. */
  function type(typed: string) {
    const words = api().takesWords ? typed.split(',') : [typed]
    text.value = words.pop()!
    const ended = words.map(word => word.trim()).filter(Boolean)
    if (ended.length) choose(ended.map(wordOf))
  }
  return { id, text, active, all, hits, move, current: computed(() => hits.value[active.value]), meant, type, leave }
}
