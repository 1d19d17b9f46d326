import { ref } from 'vue'

/** Key of a rejected answer. The checklist scrolls to it, now or as soon as the entry is open. */
export const rejectionToShow = ref('')
