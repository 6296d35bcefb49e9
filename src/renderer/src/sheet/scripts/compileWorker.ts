// Compiles scripts beside the page: a few nested brackets can keep the transpiler busy for ever.

import { compile } from './compile'

self.onmessage = ({ data }: MessageEvent<string>) => self.postMessage(compile(data))
