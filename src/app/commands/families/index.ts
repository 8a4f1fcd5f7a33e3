// Every file below this folder adds its commands.
import.meta.glob(['./**/*.ts', '!**/*.test.ts', '!**/*.test-kit.ts'], { eager: true });
