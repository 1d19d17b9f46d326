import { ref } from 'vue'

/** What was just done or has come, for those who hear the app: what others see of it is no news to a screen reader. */
export const said = ref('')

/** By then it is being read out, and whoever goes through the page doesn't come upon it at its end. */
const moment = 5000
let end: ReturnType<typeof setTimeout> | undefined

export function say(text: string) {
  clearTimeout(end)
  // Nobody hears the same words once more unless something about them is new.
  said.value = said.value === text ? `${text}\u00a0` : text
  end = setTimeout(() => (said.value = ''), moment)
}
