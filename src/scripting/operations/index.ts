// Every file in or below this folder adds its operations.
import.meta.glob(['./**/*.ts', '!**/*.test.ts', '!**/*.test-kit.ts'], { eager: true });
