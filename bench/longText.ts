import { median, signIn, slowPage, type Hotel, type Row } from './harness.ts'

const length = 100_000

/** Pastes a long text, then returns for each key press how long it takes to render the letter. */
async function timeKeys(length: number): Promise<number[]> {
  const field = document.querySelector<HTMLElement>('[role=textbox][contenteditable]')!
  const clipboardData = new DataTransfer()
  const paragraph = '<p>Check the <b>minibar</b>, the <a href="/news/show/1">list</a> and the windows.</p>'
  clipboardData.setData('text/html', paragraph.repeat(length / paragraph.length))
  field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  const times: number[] = []
  while (times.length < 30) {
    await new Promise(done => setTimeout(done, 50))
    const start = performance.now()
    document.execCommand('insertText', false, 'x')
    // Run the microtasks that the key press has queued.
    for (let step = 0; step < 5; step++) await Promise.resolve()
    field.getBoundingClientRect()
    times.push(performance.now() - start)
  }
  return times
}

/** Measures how long typing takes in a text as long as a handbook chapter, on an old phone. */
export async function longText(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, 'admin')
  const page = await slowPage(visitor)
  await page.goto('/#!/news/detail/1')
  await page.getByRole('textbox', { name: 'Comment...' }).click()
  await page.getByRole('toolbar').waitFor()
  const times = await page.evaluate(timeKeys, length)
  await visitor.close()
  return [{ what: 'A key press in a text of 100,000 characters', measured: median(times), limit: 50, unit: 'ms' }]
}
