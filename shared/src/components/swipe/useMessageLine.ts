import { reactive, ref } from 'vue'
import { failureText } from '@shared/lib/failureText'

/** A line of text that tells the user whether their last action succeeded. */
export function useMessageLine() {
  const text = ref('')
  const isError = ref(false)

  function say(message: string, error = false): void {
    text.value = message
    isError.value = error
  }

  return reactive({
    text,
    isError,
    say,
    fail: (failure: unknown, fallback: string) => say(failureText(failure, fallback), true),
    clear: () => say(''),
  })
}

export type MessageLine = ReturnType<typeof useMessageLine>
