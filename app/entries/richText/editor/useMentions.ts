import type { Command, EditorState } from 'prosemirror-state'
import { computed, ref, shallowRef, useId, watch } from 'vue'
import type { Mentionable, TextFieldProps } from './field.ts'
import { insertMention, mentionText } from './mentions.ts'

interface Hooks {
  search: () => TextFieldProps['searchPeople']
  run(command: Command): void
  mentioned(who: Mentionable): void
}

/** Suggests users and groups for the text after "@". */
export function useMentions({ search, run, mentioned }: Hooks) {
  const id = useId()
  const found = shallowRef<Mentionable[]>([])
  const active = ref(0)
  const typed = ref<string>()

  function close() {
    found.value = []
  }

  function update(state: EditorState) {
    typed.value = search() && mentionText(state)?.text
  }
  // `search()` may depend on data that is still loading. When the data arrives, this watcher runs again.
  watch(
    () => (typed.value === undefined ? [] : search()!(typed.value)),
    async hits => {
      const requestedText = typed.value
      const arrived = await hits
      // Ignore the response if the user has typed more since the request.
      if (typed.value !== requestedText) return
      found.value = arrived
      active.value = 0
    },
  )

  function choose(who = found.value[active.value]!) {
    close()
    run(insertMention(who))
    mentioned(who)
  }

  /** Handles keys while the suggestions are visible. Returns whether the key was used. */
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

  /** ARIA attributes that connect the text field with the list of suggestions. */
  const attributes = computed((): Record<string, string> => {
    if (!found.value.length) return {}
    return { 'aria-autocomplete': 'list', 'aria-controls': id, 'aria-activedescendant': `${id}-${active.value}` }
  })
  return { id, found, active, attributes, update, close, choose, handleKey }
}
