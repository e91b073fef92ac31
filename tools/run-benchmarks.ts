// Runs the benchmarks, all or those that are named. Each file in bench exports `bench`, which prints its rows.

import { chosenModules } from './chosen-modules'

for await (const [name, { bench }] of chosenModules<{ bench: () => Promise<void> }>('bench')) {
  console.log(name)
  await bench()
}
