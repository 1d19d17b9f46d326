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
    async pendingSuggestions => {
      const requestedText = typed.value
      const suggestions = await pendingSuggestions
      // Ignore the response if the user has typed more since the request.
      if (typed.value !== requestedText) return
      found.value = suggestions
      active.value = 0
    },
  )

  function choose(selected = found.value[active.value]!) {
    close()
    run(insertMention(selected))
    mentioned(selected)
  }

  /** Handles keys while the suggestions are visible. Returns whether the key was used. */
  function handleKey({ key }: KeyboardEvent): boolean {
    const count = found.value.length
    if (!count) return false
    switch (key) {
      case 'ArrowDown':
        active.value = (active.value + 1) % count
        return true
      case 'ArrowUp':
        active.value = (active.value + count - 1) % count
        return true
      case 'Enter':
      case 'Tab':
        choose()
        return true
      case 'Escape':
        close()
        return true
      default:
        return false
    }
  }

  /** ARIA attributes that connect the text field with the list of suggestions. */
  const attributes = computed((): Record<string, string> => {
    if (!found.value.length) return {}
    return { 'aria-autocomplete': 'list', 'aria-controls': id, 'aria-activedescendant': `${id}-${active.value}` }
  })
  return { id, found, active, attributes, update, close, choose, handleKey }
}
