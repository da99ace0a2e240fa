// A picture, and any content that comes as bytes instead of from a file on disk.
export const MAX_COPY_BYTES = 25 * 1024 * 1024
export const MAX_REMOTE_IMAGE_URL_LENGTH = 2048
