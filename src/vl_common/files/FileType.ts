export type FileType = 'image' | 'voice' | 'video';
