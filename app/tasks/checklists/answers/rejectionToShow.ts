import { ref } from 'vue'

/** The rejected answer to scroll to, now or as soon as its entry is open. */
export const rejectionToShow = ref('')
