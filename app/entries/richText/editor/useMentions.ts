import type { Command, EditorState } from 'prosemirror-state'
import { computed, ref, shallowRef, useId, watch } from 'vue'
import type { Mentionable, TextFieldProps } from './field.ts'
import { insertMention, mentionText } from './mentions.ts'

interface Hooks {
  search: () => TextFieldProps['searchPeople']
  run(command: Command): void
  mentioned(who: Mentionable): void
}

/** Suggestions for what is typed behind an "@". */
export function useMentions({ search, run, mentioned }: Hooks) {
  const id = useId()
  const found = shallowRef<Mentionable[]>([])
  const active = ref(0)
  const typed = ref<string>()

  function close() {
    found.value = []
  }

  function follow(state: EditorState) {
    typed.value = search() && mentionText(state)?.text
  }
  // Those who can be found may still be on their way: the suggestions follow them, too.
  watch(
    () => (typed.value === undefined ? [] : search()!(typed.value)),
    async hits => {
      const asked = typed.value
      const arrived = await hits
      // Somebody may have typed on meanwhile.
      if (typed.value !== asked) return
      found.value = arrived
      active.value = 0
    },
  )

  function choose(who = found.value[active.value]!) {
    close()
    run(insertMention(who))
    mentioned(who)
  }

  /** Whether the key was for the suggestions. */
  function handleKey({ key }: KeyboardEvent): boolean {
    const count = found.value.length
    if (!count) return false
    const step = { ArrowDown: 1, ArrowUp: count - 1 }[key]
    if (step !== undefined) active.value = (active.value + step) % count
    else if (key === 'Enter' || key === 'Tab') choose()
    else if (key === 'Escape') close()
    else return false
    return true
  }

  /** What tells a screen reader that the text field works a list. */
  const attributes = computed((): Record<string, string> => {
    if (!found.value.length) return {}
    return { 'aria-autocomplete': 'list', 'aria-controls': id, 'aria-activedescendant': `${id}-${active.value}` }
  })
  return { id, found, active, attributes, follow, close, choose, handleKey }
}
