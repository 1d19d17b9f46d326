import { onBeforeUnmount, onMounted } from 'vue'

let covers = 0

/** Neither Tab nor a reader gets to the page, until all that lies over it is gone. */
function cover(step: 1 | -1) {
  covers += step
  const page = document.getElementById('app')
  if (page) page.inert = covers > 0
}

export function coverPage(): () => void {
  cover(1)
  return () => cover(-1)
}

/** For as long as this component stands over the page. */
export function useCoveredPage() {
  onMounted(() => cover(1))
  onBeforeUnmount(() => cover(-1))
}
