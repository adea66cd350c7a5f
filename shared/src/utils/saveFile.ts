/** Offers a file to the user as a download. */
export function saveFile(content: Blob, name: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(content)
  link.download = name
  try {
    link.click()
  } finally {
    URL.revokeObjectURL(link.href)
  }
}
