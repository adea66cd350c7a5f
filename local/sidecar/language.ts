/** The language of the window, which its requests name. Messages of runs are written in it. */
let isEnglish = false

/** Takes the `Accept-Language` of a request. The host's requests name no language. */
export function noteLanguage(header: string | undefined): void {
  if (header && /^(en|ru)\b/.test(header)) isEnglish = header.startsWith('en')
}

export const say = (russian: string, english: string) => (isEnglish ? english : russian)
