import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

const testProjects = [
  { name: 'unit', include: ['src/**/*.test.{ts,tsx}', 'server/**/*.test.ts', 'scripts/**/*.test.ts'] },
  { name: 'browser', include: ['tests/**/*.browser.ts'], testTimeout: 60_000, hookTimeout: 60_000 },
  { name: 'bench', include: ['**/*.speed.ts'], testTimeout: 120_000 },
];

export default defineConfig({
  plugins: [react()],
  build: { outDir: 'dist/web', chunkSizeWarningLimit: 1500 },
  server: { proxy: { '/api': 'http://localhost:8080' } },
  test: {
    projects: testProjects.map((test) => ({ extends: true, test: { ...test, exclude: ['node_modules', 'dist'] } })),
  },
});
