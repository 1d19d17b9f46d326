/**
 * Optimistic update, for inputs without a "Save" button. Returns a function that shows a new value immediately and
 * sends it. If the server rejects the value, the saved one is shown again, and the error is thrown.
 *
 * Requests are sent one after the other. If the value changes several times meanwhile, only the last change counts:
 * errors of earlier ones are ignored, and `onAccepted` is called with the response to the last one.
 */
export function optimisticUpdateOrThrow<T, Reply>(
  value: { value: T },
  send: (next: T) => Promise<Reply>,
  onAccepted?: (response: Reply) => void,
): (next: T) => Promise<void> {
  /** The value on the server. */
  let saved: T
  /** The latest value. Not read from `value`, which a component may update a tick later. */
  let latestValue: T
  let isSending = false

  async function sendLatest(): Promise<void> {
    const sent = latestValue
    let response: Reply
    try {
      response = await send(sent)
    } catch (failure) {
      if (latestValue !== sent) return sendLatest()
      value.value = saved
      throw failure
    }
    saved = sent
    if (latestValue !== sent) return sendLatest()
    // Data that was loaded in the meantime may have restored the old value.
    value.value = sent
    onAccepted?.(response)
  }

  return async next => {
    if (!isSending) saved = value.value
    latestValue = next
    value.value = next
    if (isSending) return
    isSending = true
    await sendLatest().finally(() => (isSending = false))
  }
}
