import { ref } from 'vue'

/** The answer whose note is to come into sight, now or once its entry is open. */
export const wantedRefusal = ref('')
