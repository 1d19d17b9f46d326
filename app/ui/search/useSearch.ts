import { freeTag, itemKey, type TagInputItem } from '@/core/house/recipients.ts'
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

/** A typed word, as it is written elsewhere already. */
const wordOf = (api: SearchApi, typed: string): TagInputItem =>
  (api.takesWords && api.search(typed).find(({ name }) => name.toLowerCase() === typed.toLowerCase())) || freeTag(typed)

/** The hits for a typed text, with the typed word among them where it may be chosen. */
function hitsFor(api: SearchApi, text: string, freetext: boolean, admits?: Searching['admits']): TagInputItem[] {
  const found = api.search(text)
  const hits = admits ? found.filter(admits) : found
  const typed = text.trim()
  if (!freetext || !typed) return hits
  const word = wordOf(api, typed)
  const others = hits.filter(hit => itemKey(hit) !== itemKey(word))
  return api.takesWords ? [word, ...others] : [...others, word]
}

/** A text field with hits below it, which arrow keys go through. */
export function useSearch({ api, freetext, choose, limit, admits }: Searching) {
  const id = useId()
  const text = ref('')
  const active = ref(0)
  const all = computed(() => hitsFor(api(), text.value, freetext(), admits))
  const hits = computed(() => all.value.slice(0, limit()))
  watch(text, () => (active.value = 0))

  function move(step: number) {
    const count = hits.value.length
    if (count) active.value = (active.value + step + count) % count
  }

  function take(words: string[]) {
    const typed = words.map(word => word.trim()).filter(Boolean)
    if (typed.length) choose(typed.map(word => wordOf(api(), word)))
  }
  /** Whoever goes on without Enter has meant the word that stands there. What only searches chooses nothing. */
  function leave() {
    const typed = text.value
    text.value = ''
    if (freetext()) take([typed])
  }
  /** A comma ends a word, on every keyboard. */
  function type(typed: string) {
    const words = api().takesWords ? typed.split(',') : [typed]
    text.value = words.pop()!
    take(words)
  }
  return { id, text, active, all, hits, move, current: computed(() => hits.value[active.value]), type, leave }
}
