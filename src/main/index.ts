import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { createShell } from './shell/createShell'
import { startHost } from './startHost'

/** The folder that contains the built host (`main/`) and the window's page (`renderer/`). */
const appDir = dirname(dirname(fileURLToPath(import.meta.url)))

void createShell({ name: 'zelvora', appDir }).then((shell) =>
  startHost({ shell, indexFile: join(appDir, 'renderer', 'index.html'), env: process.env }),
)
