import { ref } from 'vue'

/** What was just done, for those who hear the app: what others see of it is no news to a screen reader. */
export const said = ref('')
